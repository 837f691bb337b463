/*
 * Asks questions with two buttons and shows errors through `showDialog`. A question that can't be
 * shown fails, since no answer may be made up for it, whereas an error box gives up silently.
 */
import type { MessageBoxes } from '../../port';
import { showDialog } from './show-dialog';

export const linuxMessageBoxes: MessageBoxes = {
  async ask({ title, message, detail, buttons: [first, second] }) {
    const text = `${message}\n\n${detail}`;
    // A closed box counts as "no", so that is the first button.
    const answer = await showDialog(title, {
      zenity: [
        ...['--question', '--no-markup', '--icon-name=dialog-warning', '--default-cancel'],
        ...[`--text=${text}`, `--cancel-label=${first}`, `--ok-label=${second}`],
      ],
      kdialog: ['--yes-label', second, '--no-label', first, '--warningyesno', text],
    });
    // Confirming answers a text that may be empty, so the test must be for null and not for a
    // falsy value.
    return answer === null ? 0 : 1;
  },
  async showError(title, text) {
    await showDialog(title, {
      zenity: ['--error', '--no-markup', `--text=${text}`],
      kdialog: ['--error', text],
    }).catch(() => {});
  },
};
