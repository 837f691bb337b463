/*
 * Shows the form that creates a document, then opens the created one. What is typed lives in a
 * draft under 'newDocument', while the type and date on show are worked out from it on each
 * render, because the lists and the day they depend on can change meanwhile. The draft is dropped
 * once the create call has returned a document, or when the user cancels.
 */
import { MAX_TITLE_LENGTH } from '@qor/core/documents';
import { type FormEvent, useLayoutEffect } from 'react';
import { useBusy } from '../../client/use-busy';
import '../../ui/overlays.css';
import '../shared/drawer.css';
import './documents.css';
import { useAppState } from '../../client/app-state';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useDraft } from '../../client/use-draft';
import { useToday } from '../../client/use-now';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { DateInput } from '../../ui/date-input';
import { Field } from '../../ui/field';
import { Select, TextInput } from '../../ui/inputs';
import { Modal } from '../../ui/modal';
import { DOCUMENT_TEXT_FIELDS, DocumentTypeOptions } from './document-fields';

const texts = uiTexts.document;

/** Makes a document and opens it: its files and dates are added there. */
export function NewDocumentDialog() {
  // Read without subscribing, so a later change of dialogProps does not by itself render the
  // dialog again.
  const { closeDialog, openDocument, dialogProps } = useUiStore.getState();
  // Whoever adds to an archived workspace from its own tab must see where the document goes.
  const workspaces = useAppState((state) => state.workspaces).filter(
    ({ id, isArchived }) => !isArchived || id === dialogProps.workspaceId,
  );
  const today = useToday();
  const [isBusy, whileBusy] = useBusy();
  const {
    fields: form,
    change,
    drop,
  } = useDraft(
    'newDocument',
    ['title', 'number', 'people'],
    () => ({
      title: '',
      number: '',
      typeId: '',
      people: '',
      workspaceId: workspaces[0]?.id ?? '',
      // Until somebody changes it, it is today's, however long the text waits.
      documentDate: undefined as string | null | undefined,
    }),
    dialogProps,
  );
  // Value and handler for one text field, to be spread into its input; the computed key changes
  // just that field of the draft.
  const bind = (name: 'title' | 'number' | 'people') => ({
    value: form[name],
    onChange: ({ target }: { target: { value: string } }) => change({ [name]: target.value }),
  });

  // The default replaces only undefined: an untouched date follows today, while null stays null
  // and stops the submit.
  const { workspaceId, documentDate = today } = form;
  // That of a kept text may have been archived meanwhile.
  const isGone = workspaces.every(({ id }) => id !== workspaceId);
  // Without a dependency list this runs after each render, and it settles by itself: once the
  // draft holds the first listed workspace, isGone is false. The check of workspaces[0] keeps it
  // from changing anything when there is no workspace to move to.
  useLayoutEffect(() => {
    if (isGone && workspaces[0]) change({ workspaceId: workspaces[0].id });
  });
  const { data: details } = useQuery(() => ipcClient.workspaces.details({ id: workspaceId }), workspaceId);
  // Right after a switch the query may still hold the former workspace's details; comparing the
  // ids keeps its types from being offered for the new one.
  const types = details?.id === workspaceId ? details.documentTypes : [];
  // One that was chosen in another workspace counts no more.
  const typeId = types.some(({ id }) => id === form.typeId) ? form.typeId : '';

  async function submit(event: FormEvent): Promise<void> {
    event.preventDefault();
    // The required attribute accepts a title of nothing but spaces, so that case is stopped here.
    if (!form.title.trim() || !documentDate) return;
    // The date and type stand after the spread so that they replace the draft's raw values, where
    // the date may be undefined and the type may belong to another workspace. No type is sent as
    // null, not as an empty string.
    const created = await whileBusy(() =>
      ipcClient.documents.create({ ...form, documentDate, typeId: typeId || null }),
    );
    // Without a result the draft stays as it is and no document is opened, so the user can submit
    // the same text again.
    if (!created) return;
    drop();
    openDocument(created.id);
  }

  return (
    <Modal
      title={texts.add}
      placement="top"
      className="new-document-dialog"
      onClose={(isCancelled) => {
        // Closing in another way than by cancelling leaves the draft for the next time.
        if (isCancelled) drop();
        closeDialog();
      }}
    >
      <form className="dialog-form" onSubmit={submit}>
        <Field label={texts.name}>
          <TextInput autoFocus required maxLength={MAX_TITLE_LENGTH} {...bind('title')} />
        </Field>
        <div className="drawer-fields">
          <Field label={uiTexts.task.workspace}>
            <Select value={workspaceId} onChange={({ target }) => change({ workspaceId: target.value })}>
              {workspaces.map(({ id, name }) => (
                <option key={id} value={id}>
                  {name}
                </option>
              ))}
            </Select>
          </Field>
          <Field label={texts.type}>
            <Select value={typeId} onChange={({ target }) => change({ typeId: target.value })}>
              <DocumentTypeOptions types={types} />
            </Select>
          </Field>
          <Field label={texts.number}>
            <TextInput {...DOCUMENT_TEXT_FIELDS.number} {...bind('number')} />
          </Field>
          <Field label={texts.documentDate}>
            <DateInput
              required
              kind="document"
              value={documentDate}
              onChange={(day) => change({ documentDate: day })}
            />
          </Field>
        </div>
        <Field label={texts.people}>
          <TextInput {...DOCUMENT_TEXT_FIELDS.people} {...bind('people')} />
        </Field>
        <Button type="submit" disabled={isBusy}>
          {uiTexts.common.add}
        </Button>
      </form>
    </Modal>
  );
}
