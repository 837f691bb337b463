/*
 * Shows the system's own boxes: a question with buttons of the caller's wording, and a plain error
 * message. Both calls block until the user has answered. A question first activates the manifest
 * for the newer controls and only then loads the function that shows it, an order that has to
 * stay; the error box needs no such preparation.
 */
import { fileURLToPath } from 'node:url';
import koffi from 'koffi';
import type { Question } from '../../port';
import { check, type Pointer } from './com';

/** The buttons' texts are ours, which only this version of the system's controls can show. */
const CONTROLS_MANIFEST = fileURLToPath(new URL('../../resources/controls.manifest', import.meta.url));

const WARNING_ICON = 0xffff;
const ALLOW_CANCELLATION = 0x8;
/** Low ids belong to the system's own buttons. */
const FIRST_BUTTON = 100;
const ERROR_BOX = 0x10 | 0x10000;

const ActivationContext = koffi.struct({
  size: 'uint32',
  flags: 'uint32',
  source: 'str16',
  architecture: 'uint16',
  language: 'uint16',
  assemblyDirectory: 'str16',
  resourceName: 'void *',
  applicationName: 'str16',
  module: 'void *',
});
/**
 * Packed without padding, as the Windows headers declare it: in a 64-bit process the text pointer
 * follows the id at byte 4, not 8. The same holds for the struct below.
 */
const Button = koffi.pack({ id: 'int', text: 'str16' });
const TaskDialog = koffi.pack({
  size: 'uint32',
  owner: 'void *',
  instance: 'void *',
  flags: 'int',
  commonButtons: 'int',
  title: 'str16',
  icon: 'uintptr_t',
  instruction: 'str16',
  content: 'str16',
  buttonCount: 'uint32',
  buttons: koffi.pointer(Button),
  defaultButton: 'int',
  radioButtonCount: 'uint32',
  radioButtons: 'void *',
  defaultRadioButton: 'int',
  verification: 'str16',
  expandedInformation: 'str16',
  expandedControl: 'str16',
  collapsedControl: 'str16',
  footerIcon: 'uintptr_t',
  footer: 'str16',
  callback: 'void *',
  callbackData: 'intptr_t',
  width: 'uint32',
});

function loadNewControls(): void {
  const kernel = koffi.load('kernel32.dll');
  const CreateActCtxW = kernel.func('CreateActCtxW', 'intptr_t', [koffi.pointer(ActivationContext)]);
  const ActivateActCtx = kernel.func(
    'int __stdcall ActivateActCtx(intptr_t context, _Out_ uintptr_t *cookie)',
  );
  const context = CreateActCtxW({ size: koffi.sizeof(ActivationContext), source: CONTROLS_MANIFEST });
  // CreateActCtxW reports failure as -1 rather than null, hence its signed return type.
  if (context === -1 || !ActivateActCtx(context, [0])) throw new Error('The controls cannot be loaded');
}

/** Answers the index of the chosen button, the first one's for a closed box. */
export function ask({ title, message, detail, buttons }: Question, owner: Pointer | null): number {
  loadNewControls();
  // Loaded here and not at the top of the module, because TaskDialogIndirect is exported only by
  // version 6 of comctl32.dll, which Windows picks only while a context that asks for it is
  // active.
  const TaskDialogIndirect = koffi
    .load('comctl32.dll')
    .func('__stdcall', 'TaskDialogIndirect', 'int', [
      koffi.pointer(TaskDialog),
      koffi.out(koffi.pointer('int')),
      'void *',
      'void *',
    ]);
  const chosen: [number] = [FIRST_BUTTON];
  const result = TaskDialogIndirect(
    {
      size: koffi.sizeof(TaskDialog),
      owner,
      flags: ALLOW_CANCELLATION,
      title,
      icon: WARNING_ICON,
      instruction: message,
      content: detail,
      buttonCount: buttons.length,
      buttons: buttons.map((text, index) => ({ id: FIRST_BUTTON + index, text })),
      defaultButton: FIRST_BUTTON,
    },
    chosen,
    null,
    null,
  );
  check('The question', result);
  // Ids run from 100 in the order of the buttons, so 102 gives 2. A closed box reports the
  // system's cancel id 2, and 2 - 100 = -98 is raised to 0.
  return Math.max(0, chosen[0] - FIRST_BUTTON);
}

export function showError(title: string, text: string, owner: Pointer | null): void {
  const MessageBoxW = koffi
    .load('user32.dll')
    .func('int __stdcall MessageBoxW(void *owner, str16 text, str16 title, uint32 type)');
  // MessageBoxW returns 0 only on failure; otherwise it is the id of the pressed button, which
  // isn't needed here.
  if (!MessageBoxW(owner, text, title, ERROR_BOX)) throw new Error('The message cannot be shown');
}
