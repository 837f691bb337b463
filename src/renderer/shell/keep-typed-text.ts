import { type GlobalDialog, useUiStore } from '../client/ui-state';
import { holdsDraft } from '../client/use-draft';

/** Those that keep their text when they go in any other way than by being cancelled. */
const KEEPING_DIALOGS: readonly GlobalDialog[] = ['newTask', 'newDocument', 'newWorkspace'];

/** A day alone is no text: forms begin with that of today. */
const isFilled = (field: Element) =>
  !field.matches('.date-input *') &&
  (field instanceof HTMLTextAreaElement || (field instanceof HTMLInputElement && field.type === 'text')) &&
  field.value.trim() !== '';

/** Whoever is asked about text that a closed dialog has kept, and stays to save it, finds the dialog open. */
function showKeptText(): void {
  const { dialog, openDialog } = useUiStore.getState();
  if (dialog && holdsDraft(dialog)) return;
  const keeping = KEEPING_DIALOGS.find((name) => holdsDraft(name));
  if (keeping) openDialog(keeping);
}

/**
 * The page ends with its window. A field that saves by itself does so when it is left; while a form holds text that
 * somebody has typed and not sent, the program asks first.
 */
export function keepTypedText(): void {
  let form: HTMLFormElement | null = null;
  window.addEventListener('input', (event) => {
    form = (event.target as Element).closest('form') ?? form;
  });
  window.addEventListener('beforeunload', (event) => {
    // The browser's own event may only hide the window; the program's comes right before its question.
    if (!event.isTrusted) showKeptText();
    if (holdsDraft() || (form?.isConnected && [...form.elements].some(isFilled))) event.preventDefault();
  });
  window.addEventListener('pagehide', () => {
    const field = document.activeElement;
    // A day may be typed by half, and its field knows.
    if (field instanceof HTMLElement && !field.matches('.date-input *')) field.blur();
  });
}
