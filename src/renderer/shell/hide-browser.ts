/** With Ctrl: windows, tabs, files and lists of the browser, its search and print, and the page loaded anew. */
const LETTERS = new Set('defghjklnoprstuw');
const FUNCTION_KEYS = new Set(['F1', 'F3', 'F5', 'F7', 'BrowserRefresh']);
/** There Ctrl with a letter moves through a text. */
const IS_MAC = navigator.platform.startsWith('Mac');

function refuseKey(event: KeyboardEvent): void {
  // Ctrl and Alt together write letters on some keyboards.
  const isBrowsers = LETTERS.has(event.key.toLowerCase()) || event.key === 'F4';
  const isShortcut = event.ctrlKey && !event.altKey && !IS_MAC && isBrowsers;
  if (isShortcut || FUNCTION_KEYS.has(event.key)) event.preventDefault();
}

/** The menu stays where there is a text to cut, copy or paste. */
function refuseMenu(event: MouseEvent): void {
  const isField = (event.target as Element).closest('input, textarea') !== null;
  if (!isField && getSelection()!.isCollapsed) event.preventDefault();
}

/** The window is a browser's. What would show that does nothing, unless a screen takes it. */
export function hideBrowser(): void {
  window.addEventListener('keydown', refuseKey);
  window.addEventListener('contextmenu', refuseMenu);
}

/** The browser opens a file that is dropped on a page. Here nothing happens, unless a screen takes the file. */
export function refuseDroppedFiles(): void {
  window.addEventListener('dragover', (event) => {
    if (event.defaultPrevented || !event.dataTransfer?.types.includes('Files')) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = 'none';
  });
}
