import type { MessageBoxes } from '../../port';
import { showDialog } from './show-dialog';

export const linuxMessageBoxes: MessageBoxes = {
  async ask({ title, message, detail, buttons: [first, second] }) {
    const text = `${message}\n\n${detail}`;
    // A closed box counts as "no", so that is the first button.
    const answer = await showDialog({
      zenity: [
        ...['--question', '--no-markup', '--icon-name=dialog-warning', '--default-cancel'],
        ...[`--title=${title}`, `--text=${text}`, `--cancel-label=${first}`, `--ok-label=${second}`],
      ],
      kdialog: ['--title', title, '--yes-label', second, '--no-label', first, '--warningyesno', text],
    });
    return answer === null ? 0 : 1;
  },
  async showError(title, text) {
    await showDialog({
      zenity: ['--error', '--no-markup', `--title=${title}`, `--text=${text}`],
      kdialog: ['--title', title, '--error', text],
    }).catch(() => {});
  },
};
