import type { MessageBoxes } from '../platform/port';
import type { SessionServices } from './session-services';

const QUESTION = {
  title: 'QOR',
  message: 'Có mẫu đang sửa chưa lưu.',
  detail: 'Nếu thoát bây giờ, các thay đổi chưa lưu sẽ mất.',
  buttons: ['Ở lại để lưu', 'Thoát, không lưu'],
} as const;

const LEAVE = 1;

const hasUnsaved = (services: SessionServices | null) =>
  services !== null && (services.templates.hasUnsaved || services.reportTemplates.hasUnsaved);

interface QuestionParts {
  messages: MessageBoxes;
  services(): SessionServices | null;
  /** Shows what the question is about, unless its window was just closed. */
  bringForward(): Promise<void>;
}

/** Whether the program may end: asked once, and only while a design would be lost. */
export function createUnsavedQuestion({ messages, services, bringForward }: QuestionParts) {
  let mayQuit = false;
  let asked: Promise<boolean> | null = null;

  async function ask(): Promise<boolean> {
    await bringForward();
    // Where nobody can be asked, the designs are kept.
    mayQuit = (await messages.ask(QUESTION).catch(() => null)) === LEAVE;
    asked = null;
    return mayQuit;
  }

  return async function mayLoseUnsaved(): Promise<boolean> {
    if (mayQuit || !hasUnsaved(services())) return true;
    asked ??= ask();
    return asked;
  };
}
