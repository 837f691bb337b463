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

/** Answers what the user chose, or null for a closed dialog. Fails when none can be shown. */
export async function showDialog(args: DialogArguments): Promise<string | null> {
  for (const program of programs()) {
    const end = await runProgram(program, args[program]);
    if (!end) continue;
    if (end.code === CONFIRMED) return end.output.replace(/\n$/, '');
    if (end.code === CLOSED && !NO_SCREEN.test(end.errors)) return null;
    throw new DomainError(ErrorCode.INVALID_STATE, `${program} shows no dialog: ${end.errors.trim()}`);
  }
  throw new DomainError(ErrorCode.INVALID_STATE, 'Neither zenity nor kdialog is installed');
}
