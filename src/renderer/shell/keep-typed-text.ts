import { holdsDraft } from '../client/use-draft';

const isFilled = (field: Element) =>
  (field instanceof HTMLTextAreaElement || (field instanceof HTMLInputElement && field.type === 'text')) &&
  field.value.trim() !== '';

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
    if (holdsDraft() || (form?.isConnected && [...form.elements].some(isFilled))) event.preventDefault();
  });
  window.addEventListener('pagehide', () => {
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  });
}
