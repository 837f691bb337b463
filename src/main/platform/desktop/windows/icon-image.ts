/*
 * Turns a picture file into a Windows icon handle through GDI+. loadIcon asks the system how many
 * pixels the wanted size has, then opens the file, scales it and converts the result, each step
 * feeding the next through a one-element array that the native call fills. If a step fails, the
 * standard icon is returned instead of an error.
 */
import koffi from 'koffi';
import type { Pointer } from './com';

const SUCCESS = 0;
/**
 * With a null instance LoadIconW takes a number in place of a name, passed as a pointer value.
 */
const STANDARD_ICON = 32512n;

const user = koffi.load('user32.dll');
const GetSystemMetrics = user.func('int __stdcall GetSystemMetrics(int metric)');
const LoadIconW = user.func('void * __stdcall LoadIconW(void *instance, void *name)');
const graphics = koffi.load('gdiplus.dll');
const StartupInput = koffi.struct({
  version: 'uint32',
  debugCallback: 'void *',
  noBackgroundThread: 'int',
  noExternalCodecs: 'int',
});
const GdiplusStartup = graphics.func('GdiplusStartup', 'int', [
  koffi.out(koffi.pointer('uintptr_t')),
  koffi.pointer(StartupInput),
  'void *',
]);
const GdipCreateBitmapFromFile = graphics.func(
  'int GdipCreateBitmapFromFile(str16 path, _Out_ void **image)',
);
const GdipGetImageThumbnail = graphics.func(
  'int GdipGetImageThumbnail(void *image, uint32 width, uint32 height, _Out_ void **thumbnail, void *callback, void *data)',
);
const GdipCreateHICONFromBitmap = graphics.func(
  'int GdipCreateHICONFromBitmap(void *image, _Out_ void **icon)',
);
const GdipDisposeImage = graphics.func('int GdipDisposeImage(void *image)');

/** The width of the icons beside the clock, and of those in a notification. */
export const SMALL = 49;
export const LARGE = 11;

/** A picture file as an icon in one of the system's own sizes; the system's standard icon for one that is unreadable. */
export function loadIcon(path: string, metric: typeof SMALL | typeof LARGE): Pointer {
  GdiplusStartup([0], { version: 1 }, null);
  const size = GetSystemMetrics(metric);
  const image: [Pointer | null] = [null];
  const scaled: [Pointer | null] = [null];
  const icon: [Pointer | null] = [null];
  // The chain stops at the first failure, so image[0] and scaled[0] are used only after the call
  // that fills them has succeeded.
  const isLoaded =
    GdipCreateBitmapFromFile(path, image) === SUCCESS &&
    GdipGetImageThumbnail(image[0], size, size, scaled, null, null) === SUCCESS &&
    GdipCreateHICONFromBitmap(scaled[0], icon) === SUCCESS;
  // The icon doesn't depend on the bitmaps it was made from, so both can go; one that was never
  // made is still null.
  for (const [made] of [image, scaled]) if (made) GdipDisposeImage(made);
  return isLoaded ? icon[0]! : LoadIconW(null, STANDARD_ICON);
}
