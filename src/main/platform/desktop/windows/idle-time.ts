/*
 * Tells how many seconds have passed since the user's last input, or 0 when Windows cannot say.
 */
import koffi from 'koffi';

const InputInfo = koffi.struct({ size: 'uint32', time: 'uint32' });
const GetLastInputInfo = koffi
  .load('user32.dll')
  .func('__stdcall', 'GetLastInputInfo', 'int', [koffi.inout(koffi.pointer(InputInfo))]);
const GetTickCount = koffi.load('kernel32.dll').func('uint32 __stdcall GetTickCount()');

/**
 * With the last input at 4294967290 and the counter now at 5, >>> 0 turns the negative difference
 * into 11 ms.
 */
export function idleSeconds(): number {
  const input = { size: koffi.sizeof(InputInfo), time: 0 };
  if (!GetLastInputInfo(input)) return 0;
  // Both count milliseconds in 32 bits and begin again after 49 days.
  return ((GetTickCount() - input.time) >>> 0) / 1000;
}
