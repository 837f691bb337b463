/*
 * The dialogs of one template: the documents made of it, its file versions, its conversion to
 * Excel and saving its file. Their owner mounts them and takes them away in `onClose`. The lists
 * load through useQuery, and the actions that change a file run under useBusy, whose flag disables
 * their buttons meanwhile. A dialog reports success after its call has resolved, so a failed call
 * shows no success toast.
 */
import { WORD_MODES } from '@qor/core/editing';
import { formatDateTime, formatFileSize } from '@qor/core/formats';
import { useNavigate } from 'react-router';
import type { TemplateVersionRecord } from '../../../shared/records/designs';
import './templates.css';
import { type IpcClient, ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useAction } from '../../client/use-action';
import { useBusy } from '../../client/use-busy';
import { useQuery } from '../../client/use-query';
import { uiTexts } from '../../texts/ui-texts';
import { Button, PlainButton } from '../../ui/button';
import { Chip } from '../../ui/chip';
import { ConfirmDialog } from '../../ui/confirm-dialog';
import { Modal } from '../../ui/modal';
import { QueryView } from '../../ui/query-view';
import { DocumentRow } from '../documents/document-row';

const texts = uiTexts.template;

/**
 * Limits the rows, not the count above them: with 250 documents the text says 250 and the list
 * holds at most 100.
 */
const MADE_LIST_LIMIT = 100;
/** With fewer versions than the current one, the ten that are kept and one more, there is nothing to clear. */
const CLEAR_VERSIONS_AT = 12;
/**
 * Leaves the modes that convert; 'keep' has no place in a choice of conversions. The buttons
 * follow the order of WORD_MODES.
 */
const CONVERSIONS = WORD_MODES.filter((mode) => mode !== 'keep');

interface TemplateDialogProps {
  /** With its workspace, the documents of an archived one are found too. */
  template: { id: string; name: string; workspaceId?: string };
  onClose(): void;
}

export function TemplateDocumentsDialog({
  template: { id, name, workspaceId },
  onClose,
}: TemplateDialogProps) {
  // The answer holds one batch of `items` and the `total` of all matches. The text and the empty
  // state go by `total`, since the batch may be shorter.
  const query = useQuery(
    () => ipcClient.documents.list({ templateId: id, workspaceId, limit: MADE_LIST_LIMIT }),
    id,
  );
  // One handler on the list catches the clicks that bubble up from the rows, so a row need not
  // know that it stands in a dialog. A click beside a button finds no `closest('button')` and
  // leaves the dialog open.
  return (
    <Modal title={texts.madeTitle(name)} width={760} onClose={onClose}>
      <QueryView query={query}>
        {({ items, total }) => (
          <div className="template-dialog">
            <p className="muted">{total === 0 ? texts.madeNone : uiTexts.document.count(total)}</p>
            {total > 0 && (
              // biome-ignore lint/a11y/useKeyWithClickEvents: the clicks are those of the rows' buttons
              <ul onClick={({ target }) => (target as Element).closest('button') && onClose()}>
                {items.map((document) => (
                  <DocumentRow key={document.id} document={document} />
                ))}
              </ul>
            )}
          </div>
        )}
      </QueryView>
    </Modal>
  );
}

interface VersionsDialogProps extends TemplateDialogProps {
  /** Report templates have versions too. */
  source?: Pick<IpcClient['templates'], 'versions' | 'restoreVersion' | 'clearVersions'>;
  /** The template has another file now, and its unsaved design is gone. */
  onChanged(): void;
}

/**
 * Lists the versions with their restore buttons. `source` lets report templates use the same
 * dialog, as long as it offers the same three calls.
 */
export function VersionsDialog({
  template,
  source = ipcClient.templates,
  onClose,
  onChanged,
}: VersionsDialogProps) {
  const { id, name } = template;
  const showToast = useUiStore((state) => state.showToast);
  const query = useQuery(() => source.versions({ id }), id);
  // One flag serves restoring and clearing, so neither can be started from here while the other is
  // running.
  const [isBusy, whileBusy] = useBusy();

  // The version's id is renamed because `id` is already the template's. The owner is told before
  // the dialog closes; if the call fails, neither happens and the dialog stays as it was.
  const restore = ({ id: fileId }: TemplateVersionRecord) =>
    whileBusy(async () => {
      await source.restoreVersion({ id, fileId });
      showToast({ text: texts.versions.restored });
      onChanged();
      onClose();
    });

  // The dialog stays open, and the number in the toast is what the call says it removed, not a
  // count of the rows shown.
  const clear = () =>
    whileBusy(async () => {
      const { removed } = await source.clearVersions({ id });
      showToast({ text: texts.versions.cleared(removed) });
    });

  // Numbers count down from the length of the list: of five versions the first row is 5 and the
  // last is 1, which takes the newest to come first. They are places in the list and not stored,
  // so they change once older versions are cleared. The current version has a chip in place of a
  // button.
  return (
    <Modal title={texts.versions.title(name)} width={640} onClose={onClose}>
      <QueryView query={query}>
        {(versions) => (
          <div className="template-dialog">
            <p className="muted">{texts.versions.hint}</p>
            <ol className="template-versions figures">
              {versions.map((version, index) => (
                <li key={version.id}>
                  <strong>{versions.length - index}</strong>
                  <span>{formatDateTime(version.createdAt)}</span>
                  <span className="muted">{formatFileSize(version.sizeBytes)}</span>
                  {version.isCurrent ? (
                    <Chip color="green">{texts.versions.current}</Chip>
                  ) : (
                    <Button variant="secondary" disabled={isBusy} onClick={() => restore(version)}>
                      {texts.versions.restore}
                    </Button>
                  )}
                </li>
              ))}
            </ol>
            {versions.length >= CLEAR_VERSIONS_AT && (
              <Button variant="danger" disabled={isBusy} onClick={clear}>
                {texts.versions.clear}
              </Button>
            )}
          </div>
        )}
      </QueryView>
    </Modal>
  );
}

/** `base` is the path of the library. */
export function ConvertToExcelDialog({ template, base, onClose }: TemplateDialogProps & { base: string }) {
  const navigate = useNavigate();
  const showToast = useUiStore((state) => state.showToast);
  const [isBusy, whileBusy] = useBusy();

  // The call returns the id of the template to open, which need not be the one converted. The
  // dialog closes and the toast appears before the navigation, so neither waits for the next
  // screen.
  const convert = (wordMode: (typeof CONVERSIONS)[number]) =>
    whileBusy(async () => {
      const { id } = await ipcClient.templates.convert({ id: template.id, wordMode });
      onClose();
      showToast({ text: texts.convertedTo });
      await navigate(`${base}/${id}`);
    });

  return (
    <Modal title={texts.convert} onClose={onClose}>
      <div className="template-dialog">
        <p className="muted">{texts.conversionNote}</p>
        {CONVERSIONS.map((mode) => (
          <PlainButton key={mode} className="word-mode" disabled={isBusy} onClick={() => convert(mode)}>
            <strong>{texts.wordModes[mode][0]}</strong>
            <span className="muted">{texts.wordModes[mode][1]}</span>
          </PlainButton>
        ))}
      </div>
    </Modal>
  );
}

/**
 * Asks for confirmation before the file leaves the program, with the same warning and button text
 * that tasks use. Just the id is sent.
 */
export function SaveTemplateFileDialog({ template: { id }, onClose }: TemplateDialogProps) {
  const run = useAction();
  return (
    <ConfirmDialog
      title={texts.saveAs}
      body={uiTexts.task.saveAsWarning}
      confirmLabel={uiTexts.task.saveAs}
      variant="primary"
      onConfirm={() => run(() => ipcClient.templates.saveAs({ id }))}
      onClose={onClose}
    />
  );
}
