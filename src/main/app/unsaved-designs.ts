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

/** Whether the program may end: asked once, and only while something would be lost. */
export function createUnsavedQuestion({ messages, services, hasUnsentForm, bringForward }: QuestionParts) {
  let mayQuit = false;
  let hasFailed = false;
  let asked: Promise<boolean> | null = null;

  async function ask(question: Question): Promise<boolean> {
    await bringForward();
    // Where nobody can be asked, what is unsaved is kept at first; to quit once more is an answer.
    const answer = await messages.ask(question).catch(() => (hasFailed ? LEAVE : null));
    hasFailed = answer === null;
    mayQuit = answer === LEAVE;
    asked = null;
    return mayQuit;
  }

  async function questionOf(open: SessionServices | null): Promise<Question | null> {
    if (hasUnsaved(open)) return QUESTION;
    if (open?.documentFiles.isImporting) return IMPORT_QUESTION;
    return (await hasUnsentForm()) ? FORM_QUESTION : null;
  }

  return async function mayLoseUnsaved(): Promise<boolean> {
    if (mayQuit) return true;
    const question = await questionOf(services());
    if (!question) return true;
    asked ??= ask(question);
    return asked;
  };
}
