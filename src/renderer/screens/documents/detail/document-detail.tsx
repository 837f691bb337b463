/*
 * Lays out one document for viewing and editing in place. There is no form to submit: each field
 * sends its own change through the shared `update`, and shows the value from the `document` it is
 * given. Text and date fields are each drawn by one component that looks up its settings by field
 * name. Actions that concern the whole document, such as editing its content or deleting it, come
 * from `useDocumentActions`.
 */
import { addDays } from '@qor/core/dates';
import { MAX_NOTES_LENGTH } from '@qor/core/limits';
import type { DocumentFields } from '@qor/core/payloads';
import { useState } from 'react';
import { useNavigate } from 'react-router';
import type { DocumentDetails } from '../../../../shared/records/documents';
import type { DocumentFileRecord } from '../../../../shared/records/files';
import type { HistoryEntry } from '../../../../shared/records/history';
import type { TaskRecord } from '../../../../shared/records/tasks';
import type { WorkspaceDetails } from '../../../../shared/records/workspaces';
import { ipcClient } from '../../../client/ipc-client';
import { useUiStore } from '../../../client/ui-state';
import { useSave } from '../../../client/use-action';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { CommitInput } from '../../../ui/commit-input';
import { DateInput } from '../../../ui/date-input';
import { Field } from '../../../ui/field';
import { FileList } from '../../../ui/files/file-list';
import { FileViewerDialog } from '../../../ui/files/file-viewer-dialog';
import { Icon } from '../../../ui/icon';
import { SavedSelect } from '../../../ui/saved-select';
import { DrawerHistory, DrawerTitle } from '../../shared/drawer';
import { describeDocumentChange } from '../../shared/history-texts';
import { DOCUMENT_TEXT_FIELDS, DocumentStatusSelect, DocumentTypeOptions } from '../document-fields';
import { DocumentStatusChip } from '../document-row';
import { useDocumentActions } from '../use-document-actions';
import { DocumentReminders } from './document-reminders';
import { StatusStepper } from './status-stepper';

const texts = uiTexts.document;

export interface DocumentDetailProps {
  document: DocumentDetails;
  workspace: WorkspaceDetails;
  /** Newest first. */
  history: readonly HistoryEntry[];
  /** Open tasks that the document can belong to, last changed first. */
  tasks: readonly TaskRecord[];
}

interface DocumentFieldProps {
  document: DocumentDetails;
  /** Saves a change; gives nothing when it was refused. */
  update(patch: DocumentFields): Promise<true | undefined>;
}

/** Everything about one document, each part editable where it stands. */
export function DocumentDetail({ document, workspace, history, tasks }: DocumentDetailProps) {
  const save = useSave();
  const { edit } = useDocumentActions();
  // Sends the id and only the keys of the patch, so a new title goes out as `{ id, title }` and
  // says nothing about the other fields.
  const update = (patch: DocumentFields) =>
    save(() => ipcClient.documents.update({ id: document.id, ...patch }));
  // The props that every field component needs, spread into each of them below.
  const field = { document, update };
  // `canRemake` is a number, so it is compared with 1; a bare `0 &&` would print the 0. The type
  // select can hold only strings, so a document without a type has `''` there and the request has
  // `null`. The stepper and the status select both hand a ready patch to `update`, so a change of
  // status may carry more than one key.
  return (
    <div className="drawer-detail">
      <div>
        <DrawerTitle label={texts.name} value={document.title} onCommit={(title) => update({ title })} />
        {document.canRemake === 1 && (
          <Button variant="secondary" className="document-detail__edit" onClick={() => edit(document)}>
            <Icon name="edit" />
            {texts.editContent}
          </Button>
        )}
      </div>
      <StatusStepper document={document} ownStatuses={workspace.documentStatuses} onChange={update} />
      <div className="drawer-fields">
        <Field label={texts.status}>
          <DocumentStatusSelect value={document} ownStatuses={workspace.documentStatuses} onChange={update} />
        </Field>
        <Field label={texts.type}>
          <SavedSelect
            value={document.typeId ?? ''}
            onChange={(typeId) => update({ typeId: typeId || null })}
          >
            <DocumentTypeOptions types={workspace.documentTypes} />
          </SavedSelect>
        </Field>
        <DocumentTextField name="number" {...field} />
        <DocumentTextField name="location" {...field} />
      </div>
      <DocumentFiles document={document} />
      <div className="drawer-fields">
        <DocumentDateField name="documentDate" required {...field} />
        <DocumentDateField name="submittedOn" {...field} />
        <DocumentDateField name="completedOn" {...field} />
        <DocumentDateField name="expiresOn" {...field} />
      </div>
      <DocumentReminders document={document} />
      <DocumentTextField name="people" {...field} />
      <DocumentTaskLinkField tasks={tasks} {...field} />
      <Field label={texts.notes}>
        <CommitInput
          as="textarea"
          rows={4}
          maxLength={MAX_NOTES_LENGTH}
          value={document.notes}
          onCommit={(notes) => update({ notes })}
        />
      </Field>
      <DrawerHistory title={texts.history} items={history} describe={describeDocumentChange} />
      <DocumentFooter document={document} />
    </div>
  );
}

interface DocumentTextFieldProps extends DocumentFieldProps {
  /**
   * The name picks the label, the input's settings and the value, and is the key in the patch. A
   * new text field must therefore go by the same name in the texts, in `DOCUMENT_TEXT_FIELDS` and
   * in the document.
   */
  name: keyof typeof DOCUMENT_TEXT_FIELDS;
}

/**
 * `number` with a new text is sent as `{ number: text }`; the computed key is what lets one
 * component serve all these fields.
 */
function DocumentTextField({ document, name, update }: DocumentTextFieldProps) {
  return (
    <Field label={texts[name]}>
      <CommitInput
        {...DOCUMENT_TEXT_FIELDS[name]}
        value={document[name]}
        onCommit={(text) => update({ [name]: text })}
      />
    </Field>
  );
}

/** What the days of a document are for, and when they can begin: in days from its date. */
const DATES = {
  documentDate: { kind: 'document', from: undefined },
  submittedOn: { kind: 'finished', from: -183 },
  completedOn: { kind: 'finished', from: -183 },
  expiresOn: { kind: 'expiry', from: 1 },
} as const;

interface DocumentDateFieldProps extends DocumentFieldProps {
  /**
   * Like the text fields, a date goes by the same name in `DATES`, the texts, the document and the
   * patch.
   */
  name: keyof typeof DATES;
  /** Clearing it sends nothing, and the day comes back when the field is left. */
  required?: boolean;
}

function DocumentDateField({ document, name, update, required = false }: DocumentDateFieldProps) {
  // For a document dated 2026-03-10, `expiresOn` begins at 2026-03-11, and `submittedOn` and
  // `completedOn` at 2025-09-08, 183 days before. The limits are worked out from the date on each
  // render, so they move along when it changes. The date itself has `undefined` and no earliest
  // day. A limit of 0 would not work in `DATES`: `from &&` would pass on the number instead of a
  // day.
  const { kind, from } = DATES[name];
  return (
    <Field label={texts[name]}>
      <DateInput
        required={required}
        kind={kind}
        earliest={from && addDays(document.documentDate, from)}
        value={document[name]}
        onChange={(day) => (day || !required ? update({ [name]: day }) : undefined)}
      />
    </Field>
  );
}

/**
 * Lists the files and opens the chosen one in a viewer over the list. Both use the same service
 * and the same rule for editing, so a file can't be editable in one and not in the other.
 */
function DocumentFiles({ document }: { document: DocumentDetails }) {
  const { edit } = useDocumentActions();
  // The file that is open in the viewer; `null` means that the viewer is closed.
  const [viewed, setViewed] = useState<DocumentFileRecord | null>(null);
  const { documentFiles } = ipcClient;
  // Both conditions are needed: a file that was not made from a template content can't be edited
  // here, and neither can a made one once its document can't be remade.
  const canEdit = ({ isMade }: DocumentFileRecord) => isMade && document.canRemake === 1;
  // Editing is done on the document and not on the single file, so the handler needs no file.
  const onEdit = () => edit(document);
  return (
    <>
      <FileList
        service={documentFiles}
        owner={{ documentId: document.id }}
        title={texts.files}
        addLabel={texts.addFile}
        removeBody={texts.removeFile}
        hint={texts.filesHint}
        onView={(file) => setViewed(file)}
        canEdit={canEdit}
        onEdit={onEdit}
      />
      {viewed && (
        <FileViewerDialog
          service={documentFiles}
          fileId={viewed.id}
          badge={<DocumentStatusChip document={document} />}
          onExport={() => documentFiles.saveAs({ id: viewed.id })}
          onEdit={canEdit(viewed) ? onEdit : undefined}
          onClose={() => setViewed(null)}
        />
      )}
    </>
  );
}

/**
 * Links the document to a task or, with the empty choice, sends `null` to unlink it. The present
 * task is added in front only if `tasks` lacks it: left out, the select would have no option for
 * its value, and added blindly, it could appear twice under the same key.
 */
function DocumentTaskLinkField({
  document: { taskId, taskTitle },
  tasks,
  update,
}: DocumentFieldProps & Pick<DocumentDetailProps, 'tasks'>) {
  // Opens the linked task; the button for it is there only while there is one.
  const openTask = useUiStore((state) => state.openTask);
  // Its own task may be finished, a stage, or not among the latest.
  const choices =
    taskId && tasks.every(({ id }) => id !== taskId) ? [{ id: taskId, title: taskTitle }, ...tasks] : tasks;
  return (
    <div className="document-detail__task">
      <Field label={texts.task}>
        <SavedSelect value={taskId ?? ''} onChange={(id) => update({ taskId: id || null })}>
          <option value="">{uiTexts.common.none}</option>
          {choices.map(({ id, title }) => (
            <option key={id} value={id}>
              {title}
            </option>
          ))}
        </SavedSelect>
      </Field>
      {taskId && (
        <Button variant="secondary" onClick={() => openTask(taskId)}>
          <Icon name="link" />
          {texts.openTask}
        </Button>
      )}
    </div>
  );
}

/**
 * Holds the actions on the document as a whole. Deleting is offered for each document, but making
 * another only for one that can be remade, since that needs its template.
 */
function DocumentFooter({ document }: { document: DocumentDetails }) {
  const closeDocument = useUiStore((state) => state.closeDocument);
  const { remove } = useDocumentActions();
  const navigate = useNavigate();

  // Leads to the page that fills in the same template, with this document named in `from` as the
  // one to start from. The present document is not changed.
  function makeAnother(): void {
    // Closed before leaving, so that the drawer doesn't stay open over the new page.
    closeDocument();
    void navigate(`/w/${document.workspaceId}/templates/${document.templateId}/new?from=${document.id}`);
  }

  return (
    <footer className="drawer-footer">
      {document.canRemake === 1 && (
        <Button variant="secondary" onClick={makeAnother}>
          <Icon name="template" />
          {uiTexts.template.fromDocument}
        </Button>
      )}
      <Button variant="danger" className="document-detail__delete" onClick={() => remove(document)}>
        <Icon name="trash" />
        {texts.delete}
      </Button>
    </footer>
  );
}
