/*
 * Shows the Windows dialogs for files and folders through COM and reads back the chosen paths.
 * `chooseFiles` makes the dialog, sets options, filters and name, and then waits in `Show`; only
 * after that are there results to fetch. Methods are called by their place in the object's table,
 * so the numbers and argument types must fit the interface that was asked for.
 */
import koffi from 'koffi';
import type { FileDialogOptions, FileFilter } from '../../port';
import type { FileChoice } from '../file-dialogs';
import { CoTaskMemFree, callMethod, check, createObject, type Pointer, release, WindowsError } from './com';

/**
 * The class to create, then the interface to ask it for.
 */
const OPEN_DIALOG = ['DC1C5A9C-E88A-4DDE-A5A1-60F82A20AEF7', 'D57C7288-D4AD-4768-BE02-9D969532D960'] as const;
const SAVE_DIALOG = ['C0B4E2F3-BA21-4773-8DBA-335EC946EB8B', '84BCCD23-5FDE-4CDB-AEA4-AF64B83D78AB'] as const;

/** Places in the tables of methods of a file dialog, a shell item and a list of shell items. */
const SHOW = 3;
const SET_FILE_TYPES = 4;
const SET_OPTIONS = 9;
const SET_FILE_NAME = 15;
const GET_RESULT = 20;
const SET_DEFAULT_EXTENSION = 22;
const GET_RESULTS = 27;
const GET_DISPLAY_NAME = 5;
const GET_COUNT = 7;
const GET_ITEM_AT = 8;

const OVERWRITE_PROMPT = 0x2;
const NO_CHANGE_OF_FOLDER = 0x8;
const PICK_FOLDERS = 0x20;
const FORCE_FILE_SYSTEM = 0x40;
const ALLOW_MULTISELECT = 0x200;
const PATH_MUST_EXIST = 0x800;
const FILE_MUST_EXIST = 0x1000;

const OPTIONS: Readonly<Record<FileChoice, number>> = {
  file: FILE_MUST_EXIST,
  files: FILE_MUST_EXIST | ALLOW_MULTISELECT,
  folder: PICK_FOLDERS,
  destination: OVERWRITE_PROMPT,
};

const CANCELLED = 0x800704c7;
const FILE_SYSTEM_PATH = 0x80058000;

const FilterSpec = koffi.struct({ name: 'str16', pattern: 'str16' });

/** Calls a method whose last argument takes an object that it gives. */
function objectFrom(action: string, call: (result: [Pointer | null]) => number): Pointer {
  // Koffi writes the object into this array of one element during the call.
  const result: [Pointer | null] = [null];
  check(action, call(result));
  return result[0]!;
}

function pathOf(item: Pointer): string {
  const text = objectFrom('GetDisplayName', (result) =>
    callMethod(item, GET_DISPLAY_NAME, ['uint32', '_Out_ void **'], FILE_SYSTEM_PATH, result),
  );
  // Both are freed even if decoding throws, so a caller must not use or release `item` afterwards.
  try {
    return koffi.decode.string16(text);
  } finally {
    CoTaskMemFree(text);
    release(item);
  }
}

function pathsOf(dialog: Pointer): string[] {
  const items = objectFrom('GetResults', (result) =>
    callMethod(dialog, GET_RESULTS, ['_Out_ void **'], result),
  );
  const count: [number] = [0];
  check('GetCount', callMethod(items, GET_COUNT, ['_Out_ uint32 *'], count));
  const paths = Array.from({ length: count[0] }, (_, index) =>
    pathOf(
      objectFrom('GetItemAt', (result) =>
        callMethod(items, GET_ITEM_AT, ['uint32', '_Out_ void **'], index, result),
      ),
    ),
  );
  release(items);
  return paths;
}

/**
 * Extensions `png` and `jpg` become the pattern `*.png;*.jpg`. A save dialog also gets the first
 * extension of the first filter, which it adds to a name typed without one.
 */
function setFilters(dialog: Pointer, filters: readonly FileFilter[], isDestination: boolean): void {
  const specs = filters.map(({ name, extensions }) => ({
    name,
    pattern: extensions.map((extension) => `*.${extension}`).join(';'),
  }));
  const types = ['uint32', koffi.pointer(FilterSpec)];
  check('SetFileTypes', callMethod(dialog, SET_FILE_TYPES, types, specs.length, specs));
  const [extension] = filters[0]?.extensions ?? [];
  if (isDestination && extension) {
    check('SetDefaultExtension', callMethod(dialog, SET_DEFAULT_EXTENSION, ['str16'], extension));
  }
}

/** Shows the dialog in front of `owner` and answers the chosen paths, none when the user closed it. */
export function chooseFiles(
  choice: FileChoice,
  { defaultPath, filters = [] }: FileDialogOptions,
  owner: Pointer | null,
): string[] {
  const isDestination = choice === 'destination';
  const [classId, interfaceId] = isDestination ? SAVE_DIALOG : OPEN_DIALOG;
  const dialog = createObject(classId, interfaceId);
  // For `file` this gives 0x1848. Items that don't lie in the file system are kept out, because
  // `pathOf` asks for a path there.
  const options = OPTIONS[choice] | NO_CHANGE_OF_FOLDER | FORCE_FILE_SYSTEM | PATH_MUST_EXIST;
  check('SetOptions', callMethod(dialog, SET_OPTIONS, ['uint32'], options));
  if (filters.length > 0) setFilters(dialog, filters, isDestination);
  if (defaultPath) check('SetFileName', callMethod(dialog, SET_FILE_NAME, ['str16'], defaultPath));

  const result = callMethod(dialog, SHOW, ['void *'], owner);
  // The call answers a signed number: -2147023673 becomes 0x800704c7 here. This must come before
  // the check for errors, as the answer for a closed dialog is negative too.
  if (result >>> 0 === CANCELLED) return [];
  if (result < 0) throw new WindowsError('The file dialog', result);
  // Only the open dialog has `GetResults`; at that place the save dialog holds another method.
  if (choice === 'files') return pathsOf(dialog);
  return [pathOf(objectFrom('GetResult', (item) => callMethod(dialog, GET_RESULT, ['_Out_ void **'], item)))];
}
