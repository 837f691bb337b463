import { runDialogProgram } from './dialog-program';
import { runSystemWindow } from './system-window';

// The program's windows of the system. They wait inside the system's own functions, and what is installed in the
// user's file dialogs runs there too: neither may stop or break the main process, so each has a process of its own.
if (process.argv[2] === 'dialog') runDialogProgram();
else runSystemWindow(process.argv[3]!);
