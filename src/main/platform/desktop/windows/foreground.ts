import koffi from 'koffi';

const ANY_PROCESS = 0xffffffff;

const AllowSetForegroundWindow = koffi
  .load('user32.dll')
  .func('int __stdcall AllowSetForegroundWindow(uint32 process)');

/** Only the program that was clicked may bring a window to the front, and may pass that on. */
export function passForegroundOn(): void {
  AllowSetForegroundWindow(ANY_PROCESS);
}
