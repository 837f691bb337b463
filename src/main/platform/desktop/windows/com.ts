import koffi, { type TypeObject } from 'koffi';

/** The address of something that Windows made. */
export type Pointer = bigint;

const POINTER_BYTES = koffi.sizeof('void *');

const ole = koffi.load('ole32.dll');
const CoInitializeEx = ole.func('int __stdcall CoInitializeEx(void *reserved, uint32 model)');
const CoCreateInstance = ole.func(
  'int __stdcall CoCreateInstance(void *classId, void *outer, uint32 context, void *interfaceId, _Out_ void **object)',
);
export const CoTaskMemFree = ole.func('void __stdcall CoTaskMemFree(void *memory)');

const APARTMENT_THREADED = 2;
const IN_PROCESS_SERVER = 1;
const RELEASE = 2;

/** An error of Windows by its number, as its documentation lists them. */
export class WindowsError extends Error {
  readonly result: number;

  constructor(action: string, result: number) {
    super(`${action} failed: 0x${(result >>> 0).toString(16)}`);
    this.result = result >>> 0;
  }
}

export function check(action: string, result: number): void {
  if (result < 0) throw new WindowsError(action, result);
}

/** The 16 bytes of an id that is written as usual, in groups. */
export function guid(text: string): Buffer {
  const bytes = Buffer.from(text.replaceAll('-', ''), 'hex');
  // The first three groups are numbers, which lie in memory with their last byte first.
  bytes.subarray(0, 4).reverse();
  bytes.subarray(4, 6).reverse();
  bytes.subarray(6, 8).reverse();
  return bytes;
}

/** Must come before any object of this thread. */
export function startCom(): void {
  check('CoInitializeEx', CoInitializeEx(null, APARTMENT_THREADED));
}

export function createObject(classId: string, interfaceId: string): Pointer {
  const object: [Pointer | null] = [null];
  check(
    'CoCreateInstance',
    CoCreateInstance(guid(classId), null, IN_PROCESS_SERVER, guid(interfaceId), object),
  );
  return object[0]!;
}

/** Calls the method that stands at a place in the object's table of methods. */
export function callMethod(
  object: Pointer,
  place: number,
  types: (string | TypeObject)[],
  ...args: unknown[]
): number {
  const table = koffi.decode(object, 'void *');
  const method = koffi.decode(table, place * POINTER_BYTES, 'void *');
  return koffi.call(method, koffi.proto('__stdcall', 'int', ['void *', ...types]), object, ...args);
}

export function release(object: Pointer): void {
  callMethod(object, RELEASE, []);
}
