import { useUiStore } from '../client/ui-state';
import { uiTexts } from '../texts/ui-texts';

/** With Ctrl: windows, tabs, files and lists of the browser, its search and print, and the page loaded anew. */
const LETTERS = new Set('defghjklnoprstuw');
const FUNCTION_KEYS = new Set(['F1', 'F3', 'F5', 'F7', 'BrowserRefresh']);
/** There Ctrl with a letter moves through a text. */
const IS_MAC = navigator.platform.startsWith('Mac');

function refuseKey(event: KeyboardEvent): void {
  // Ctrl and Alt together write letters on some keyboards.
  const isBrowsers = LETTERS.has(event.key.toLowerCase()) || event.key === 'F4';
  const isShortcut = event.ctrlKey && !event.altKey && !IS_MAC && isBrowsers;
  const isTaskManager = event.shiftKey && event.key === 'Escape';
  if (isShortcut || isTaskManager || FUNCTION_KEYS.has(event.key)) event.preventDefault();
}

/** The menu stays where there is a text to cut, copy or paste. */
function refuseMenu(event: MouseEvent): void {
  const isField = (event.target as Element).closest('input, textarea') !== null;
  if (!isField && getSelection()!.isCollapsed) event.preventDefault();
}

function invalidText({ min, max, minLength, validity, validationMessage }: HTMLInputElement): string {
  if (validity.customError) return validationMessage;
  if (validity.valueMissing) return uiTexts.common.missingValue;
  if (validity.tooShort) return uiTexts.common.tooShort(minLength);
  if (validity.rangeOverflow) return uiTexts.common.tooHigh(max);
  if (validity.rangeUnderflow) return uiTexts.common.tooLow(min);
  return uiTexts.errors.VALIDATION;
}

/** In place of the browser's bubble, which speaks the browser's language. Each invalid field of a form hears of it. */
function explainInvalid(event: Event): void {
  event.preventDefault();
  const field = event.target as HTMLInputElement;
  if (field.form?.querySelector(':invalid:not(fieldset)') !== field) return;
  field.focus();
  useUiStore.getState().showToast({ text: invalidText(field), tone: 'danger' });
}

/** A number that has the focus would follow the wheel, and be saved. One that is read-only leaves it to the page. */
function keepNumber({ target }: WheelEvent): void {
  if (!(target instanceof HTMLInputElement) || target.type !== 'number' || target.readOnly) return;
  target.readOnly = true;
  setTimeout(() => {
    target.readOnly = false;
  });
}

/** The window is a browser's. What would show that does nothing, unless a screen takes it. */
export function hideBrowser(): void {
  window.addEventListener('keydown', refuseKey);
  window.addEventListener('contextmenu', refuseMenu);
  window.addEventListener('invalid', explainInvalid, true);
  window.addEventListener('wheel', keepNumber, { passive: true });
}

/** The browser opens a file that is dropped on a page. Here nothing happens, unless a screen takes the file. */
export function refuseDroppedFiles(): void {
  window.addEventListener('dragover', (event) => {
    if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'none';
  });
}
