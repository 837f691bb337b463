import type { ErrorCode, ErrorDetails } from '@qor/core/errors';
import { entryOf } from '../texts/entry-of';
import { uiTexts } from '../texts/ui-texts';

/** The window raises the last one itself, when its files are newer than the program that runs. */
export type AppErrorCode = ErrorCode | 'RESTART_REQUIRED';

/** What the user reads about a failure, chosen by its code. */
export function errorText(code: string, details?: ErrorDetails): string {
  if (code === 'TEMPLATE_CELL' && details?.reason === 'listFormula') {
    return uiTexts.template.list.formula(String(details.cell));
  }
  if (code === 'TEMPLATE_UNSUPPORTED' && details?.reason === 'workbook') return uiTexts.errors.workbookOnly;
  const reason = code === 'SHEET_EDIT' ? entryOf(uiTexts.sheet.reasons, details?.reason) : undefined;
  return reason ?? entryOf(uiTexts.errors, code) ?? uiTexts.errors.INTERNAL;
}

/** A refused call. Its message can be shown as it stands. */
export class AppError extends Error {
  override readonly name = 'AppError';
  readonly code: AppErrorCode;
  readonly details: ErrorDetails | undefined;

  constructor({ code, details }: { code: AppErrorCode; details?: ErrorDetails }) {
    super(errorText(code, details));
    this.code = code;
    this.details = details;
  }
}

/** Anything but a refused call is a surprise, and its own words are English. */
export function messageOf(error: unknown): string {
  return error instanceof AppError ? error.message : uiTexts.errors.INTERNAL;
}
