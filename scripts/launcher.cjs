// The script inside the program's executable. From there only Node's own modules can be required.
const { createRequire } = require('node:module');
const { dirname, join } = require('node:path');

const folder = join(dirname(process.execPath), 'dist', 'main');
// The program starts its own executable for the dialogs and the tray of Windows, as it would start Node.js.
const desktopProgram = join(folder, 'desktop-program.js');
const isDesktopProgram = process.argv[2] === desktopProgram;
if (isDesktopProgram) process.argv.splice(1, 1);
createRequire(desktopProgram)('./load.cjs')(isDesktopProgram ? './desktop-program.js' : './index.js');
