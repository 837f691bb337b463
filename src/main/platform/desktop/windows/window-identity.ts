import koffi from 'koffi';
import { callMethod, check, guid, type Pointer, release } from './com';
import type { WindowIdentity } from './requests';

const PROPERTY_STORE = guid('886D8EEB-8CF2-4446-8D02-CDBA1DBDCF99');
/** Places in the table of methods of an `IPropertyStore`. */
const SET_VALUE = 6;
const COMMIT = 7;
/** `VT_LPWSTR` */
const TEXT = 31;

const PropertyValue = koffi.struct({
  type: 'uint16',
  reserved: koffi.array('uint16', 3),
  text: 'str16',
  rest: 'uintptr_t',
});

const SHGetPropertyStoreForWindow = koffi
  .load('shell32.dll')
  .func(
    'int __stdcall SHGetPropertyStoreForWindow(void *window, void *interfaceId, _Out_ void **propertyStore)',
  );

/** The `PROPERTYKEY` of one of the properties `System.AppUserModel.*`. */
function appUserModel(id: number): Buffer {
  const key = Buffer.alloc(20);
  guid('9F4C2855-9F79-4B39-A8D0-E1D42DE1D5F3').copy(key);
  key.writeUInt32LE(id, 16);
  return key;
}
const RELAUNCH_COMMAND = appUserModel(2);
const RELAUNCH_ICON_RESOURCE = appUserModel(3);
const RELAUNCH_DISPLAY_NAME_RESOURCE = appUserModel(4);
const ID = appUserModel(5);

/** Whoever pins the window to the taskbar pins this program, and not the browser that shows the window. */
export function identifyWindow(window: Pointer | null, identity: WindowIdentity): void {
  if (!window) return;
  const opened: [Pointer | null] = [null];
  check('SHGetPropertyStoreForWindow', SHGetPropertyStoreForWindow(window, PROPERTY_STORE, opened));
  const store = opened[0]!;
  try {
    setTexts(store, identity);
  } finally {
    release(store);
  }
}

/** The taskbar looks at the others when the id changes. */
function setTexts(store: Pointer, { appId, name, program }: WindowIdentity): void {
  const texts: [Buffer, string][] = [
    [RELAUNCH_COMMAND, `"${program}"`],
    [RELAUNCH_DISPLAY_NAME_RESOURCE, name],
    [RELAUNCH_ICON_RESOURCE, `${program},0`],
    [ID, appId],
  ];
  for (const [key, text] of texts) {
    const value = { type: TEXT, reserved: [0, 0, 0], text, rest: 0 };
    check('SetValue', callMethod(store, SET_VALUE, ['void *', koffi.pointer(PropertyValue)], key, value));
  }
  check('Commit', callMethod(store, COMMIT, []));
}
