// The script inside the program's executable. From there only Node's own modules can be required.
const { spawn } = require('node:child_process');
const { writeFileSync } = require('node:fs');
const { createRequire } = require('node:module');
const { tmpdir } = require('node:os');
const { basename, dirname, join } = require('node:path');

const folder = join(dirname(process.execPath), 'dist', 'main');
// The program starts its own executable for the dialogs and the tray of Windows, as it would start Node.js. The names of
// servers and linked folders read otherwise in that path than in the executable's.
const isDesktopProgram = basename(process.argv[2] ?? '') === 'desktop-program.js';
if (isDesktopProgram) process.argv.splice(1, 1);

/**
 * For a program that can't even show its own message: files are missing, or a virus scanner holds them back.
 * @param {Error} error
 */
function reportBroken(error) {
  console.error(error);
  if (process.platform === 'win32' && !isDesktopProgram) {
    const file = join(tmpdir(), 'QOR không thể khởi động.txt');
    const text = `QOR không thể khởi động. Dữ liệu của bạn chưa bị thay đổi.

Thư mục của QOR thiếu tệp, hoặc có tệp bị phần mềm khác chặn. Nếu bạn mở QOR từ trong tệp nén (.zip), hãy giải nén cả thư mục rồi mở lại.

${error.message}
`;
    writeFileSync(file, `\ufeff${text.replaceAll('\n', '\r\n')}`);
    spawn('notepad.exe', [file], { detached: true, stdio: 'ignore' });
  }
  process.exit(1);
}

Promise.resolve()
  .then(() => createRequire(join(folder, 'load.cjs'))('./load.cjs'))
  .then((load) => load(isDesktopProgram ? './desktop-program.js' : './index.js'))
  .catch(reportBroken);
