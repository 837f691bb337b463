/*
 * Runs the Linux file dialogs and message boxes against small shell scripts instead of the real
 * programs. Each test gets a fresh folder as its whole `PATH`, installs there the programs it
 * wants found, and checks how their output, exit code and errors are read. Afterwards the
 * environment is restored and the folder removed.
 */
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createLinuxFileDialogs } from './file-dialogs';
import { linuxMessageBoxes } from './message-boxes';

const linuxFileDialogs = createLinuxFileDialogs('QOR');

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'dialogs-'));
  // A program that the test doesn't install counts as missing, even if the computer has it.
  vi.stubEnv('PATH', folder);
  // Without KDE named here, zenity is tried before kdialog.
  vi.stubEnv('XDG_CURRENT_DESKTOP', '');
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true });
});

/** The programs that stand in for the dialogs are shell scripts. */
const itOnUnix = it.skipIf(process.platform === 'win32');

/**
 * The scripts find no other commands on this `PATH`, so they keep to what the shell has built in.
 */
function install(program: string, script: string): void {
  writeFileSync(join(folder, program), `#!/bin/sh\n${script}\n`);
  chmodSync(join(folder, program), 0o755);
}

const question = {
  title: 'QOR',
  message: 'Có mẫu chưa lưu.',
  detail: '',
  buttons: ['Ở lại', 'Thoát'],
} as const;

itOnUnix('answers what was chosen, whatever the names hold', async () => {
  // Keeps its arguments in `args` and prints two paths, the second with a line break inside its
  // name.
  install('zenity', `printf '%s\\n' "$@" > ${folder}/args; printf '/a b/thư $(id).pdf\\n/hai\\ndòng.pdf\\n'`);
  expect(await linuxFileDialogs.openFiles({})).toEqual(['/a b/thư $(id).pdf', '/hai\ndòng.pdf']);
  await linuxFileDialogs.saveFile({
    defaultPath: '"; rm $HOME.pdf',
    filters: [{ name: 'PDF', extensions: ['pdf'] }],
  });
  // Each dialog overwrites `args`, so this is the save dialog's list. The empty last entry comes
  // from the final line break.
  expect(readFileSync(join(folder, 'args'), 'utf8').split('\n')).toEqual([
    '--title',
    'QOR',
    '--file-selection',
    '--save',
    '--confirm-overwrite',
    `--filename=${homedir()}/"; rm $HOME.pdf`,
    '--file-filter=PDF | *.pdf *.PDF',
    '',
  ]);
  // The script ends with 0, which stands for the second button.
  expect(await linuxMessageBoxes.ask(question)).toBe(1);
});

itOnUnix('tells a closed dialog from one that nobody saw', async () => {
  // Zenity is missing and gets skipped. Ending with 1 and no error text means closed.
  install('kdialog', 'exit 1');
  expect(await linuxFileDialogs.openFile({})).toBeNull();
  expect(await linuxMessageBoxes.ask(question)).toBe(0);

  // Also ends with 1, but the error text tells that no dialog appeared. Zenity comes first, so
  // kdialog isn't asked.
  install('zenity', 'echo "Gtk-WARNING: cannot open display: " >&2; exit 1');
  await expect(linuxFileDialogs.openFile({})).rejects.toMatchObject({ code: 'INVALID_STATE' });
  await expect(linuxMessageBoxes.ask(question)).rejects.toMatchObject({ code: 'INVALID_STATE' });
  // Passes by not throwing: an error box that can't be shown is let go.
  await linuxMessageBoxes.showError('QOR', 'x');

  vi.stubEnv('PATH', join(folder, 'nothing'));
  await expect(linuxFileDialogs.openFolder()).rejects.toMatchObject({ code: 'INVALID_STATE' });
});

itOnUnix('completes a typed name, and asks again when that would replace a file', async () => {
  const options = { filters: [{ name: 'Sao lưu', extensions: ['qorbackup'] }] };
  // Types a name without extension, but closes the dialog when it starts inside the folder. Only
  // the second question, about the existing file, starts there.
  install('zenity', `case "$*" in *--filename=${folder}/*) exit 1;; *) echo "${folder}/quý 4";; esac`);
  expect(await linuxFileDialogs.saveFile(options)).toBe(join(folder, 'quý 4.qorbackup'));
  writeFileSync(join(folder, 'quý 4.qorbackup'), '');
  expect(await linuxFileDialogs.saveFile(options)).toBeNull();
});

itOnUnix.each([
  ['QOR', true],
  ['Another program', false],
])('is modal to the window in front when that is "%s": %s', async (name, isModal) => {
  // Answers both questions, for the window's id and for its name, with one line; 0x2a is 42.
  install('xprop', `echo 'window id # 0x2a = "${name}"'`);
  install('zenity', 'echo "$*"');
  // Zenity echoes its arguments, so the chosen "path" is the argument list itself.
  expect((await linuxFileDialogs.openFile({}))!.includes('--modal --attach=42')).toBe(isModal);
});
