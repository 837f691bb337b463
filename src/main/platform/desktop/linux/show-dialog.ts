import { DomainError, ErrorCode } from '@qor/core/errors';
import { runProgram } from '../run-program';

/** How to ask for one dialog, by the programs that desktops bring for it. */
export type DialogArguments = Readonly<Record<'zenity' | 'kdialog', readonly string[]>>;

const CONFIRMED = 0;
const CLOSED = 1;
/** Without a screen the programs end as if the user had closed the dialog. */
const NO_SCREEN = /(open|connect to) display/i;

function programs(): (keyof DialogArguments)[] {
  const isKde = (process.env.XDG_CURRENT_DESKTOP ?? '').split(':').includes('KDE');
  return isKde ? ['kdialog', 'zenity'] : ['zenity', 'kdialog'];
}

async function xprop(...args: string[]): Promise<string> {
  return (await runProgram('xprop', args).catch(() => null))?.output ?? '';
}

/** What makes a dialog modal to the window of that title, which a click has just brought to the front. */
async function attachment(title: string): Promise<DialogArguments> {
  const id = /0x[\da-f]+/.exec(await xprop('-root', '_NET_ACTIVE_WINDOW'))?.[0];
  // Wayland names no windows, and the window may be closed.
  if (!id || !(await xprop('-id', id, '_NET_WM_NAME')).includes(`"${title}"`))
    return { zenity: [], kdialog: [] };
  return { zenity: ['--modal', `--attach=${Number(id)}`], kdialog: ['--attach', String(Number(id))] };
}

/** Answers what the user chose, or null for a closed dialog. Fails when none can be shown. */
export async function showDialog(title: string, args: DialogArguments): Promise<string | null> {
  const attached = await attachment(title);
  for (const program of programs()) {
    const end = await runProgram(program, [...attached[program], '--title', title, ...args[program]]);
    if (!end) continue;
    if (end.code === CONFIRMED) return end.output.replace(/\n$/, '');
    if (end.code === CLOSED && !NO_SCREEN.test(end.errors)) return null;
    throw new DomainError(ErrorCode.INVALID_STATE, `${program} shows no dialog: ${end.errors.trim()}`);
  }
  throw new DomainError(ErrorCode.INVALID_STATE, 'Neither zenity nor kdialog is installed');
}
