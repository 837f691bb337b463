import type { MessageBoxes, Question } from '../platform/port';
import type { SessionServices } from './session-services';

const QUESTION = {
  title: 'QOR',
  message: 'Có mẫu đang sửa chưa lưu.',
  detail: 'Nếu thoát bây giờ, các thay đổi chưa lưu sẽ mất.',
  buttons: ['Ở lại để lưu', 'Thoát, không lưu'],
} as const;

/** What is typed into a form is stored nowhere until it is sent. */
const FORM_QUESTION = {
  ...QUESTION,
  message: 'Có nội dung đang nhập chưa lưu.',
  detail: 'Nếu thoát bây giờ, những gì vừa nhập sẽ mất.',
} as const;

const IMPORT_QUESTION = {
  ...QUESTION,
  message: 'QOR đang lưu các tệp vào kho giấy tờ.',
  detail: 'Nếu thoát bây giờ, các tệp còn lại sẽ không được lưu.',
  buttons: ['Ở lại', 'Thoát'],
} as const;

const LEAVE = 1;

const hasUnsaved = (services: SessionServices | null) =>
  services !== null && (services.templates.hasUnsaved || services.reportTemplates.hasUnsaved);

interface QuestionParts {
  messages: MessageBoxes;
  services(): SessionServices | null;
  hasUnsentForm(): Promise<boolean>;
  /** Shows what the question is about, unless its window was just closed. */
  bringForward(): Promise<void>;
}

/** Whether the program may end: asked once for each kind of work that would be lost. */
export function createUnsavedQuestion({ messages, services, hasUnsentForm, bringForward }: QuestionParts) {
  let mayQuit = false;
  let hasFailed = false;
  let asked: Promise<boolean> | null = null;

  async function ask(question: Question): Promise<boolean> {
    await bringForward();
    // Where nobody can be asked, what is unsaved is kept at first; to quit once more is an answer.
    const answer = await messages.ask(question).catch(() => (hasFailed ? LEAVE : null));
    if (answer === null) hasFailed = true;
    mayQuit = answer === LEAVE;
    return mayQuit;
  }

  /** Each by itself: who gives up a design may still need what is typed in a form. */
  async function askForEach(open: SessionServices | null): Promise<boolean> {
    if (hasUnsaved(open) && !(await ask(QUESTION))) return false;
    if (open?.documentFiles.isImporting && !(await ask(IMPORT_QUESTION))) return false;
    return !(await hasUnsentForm()) || ask(FORM_QUESTION);
  }

  return async function mayLoseUnsaved(): Promise<boolean> {
    if (mayQuit && !asked) return true;
    asked ??= askForEach(services()).finally(() => {
      asked = null;
    });
    return asked;
  };
}
