import { DomainError, ErrorCode } from '@qor/core/errors';
import type { Canceled, SaveResult } from '../../shared/records/dialogs';
import { choiceError } from '../base/file-errors';
import type { FileDialogs } from '../platform/port';

/** The reader refuses the older formats with a text that says how to save them anew. */
export const TEMPLATE_FILTER = [{ name: 'Excel, Word', extensions: ['xlsx', 'docx', 'xls', 'doc'] }];
export const EXCEL_FILTER = [{ name: 'Excel', extensions: ['xlsx'] }];
export const PDF_FILTER = [{ name: 'PDF', extensions: ['pdf'] }];
export const BACKUP_FILTER = [{ name: 'QOR Backup', extensions: ['qorbackup'] }];

/** Goes on with what the user chose, and says what is wrong with it. Nothing happens after a closed dialog. */
export async function withChoice<Choice extends string | string[], Answer>(
  choice: Promise<Choice | null>,
  proceed: (choice: Choice) => Promise<Answer>,
): Promise<Canceled | Answer> {
  const value = await choice;
  if (value === null || value.length === 0) return { canceled: true };
  try {
    return await proceed(value);
  } catch (error) {
    throw typeof value === 'string' ? choiceError(error, value) : error;
  }
}

/** For what takes only workbooks: its refusal of another file doesn't offer Word documents. */
export function withWorkbook<Answer>(
  dialogs: FileDialogs,
  proceed: (path: string) => Promise<Answer>,
): Promise<Canceled | Answer> {
  return withChoice(dialogs.openFile({ filters: EXCEL_FILTER }), (path) =>
    proceed(path).catch((error) => {
      if (error?.code !== ErrorCode.TEMPLATE_UNSUPPORTED) throw error;
      throw new DomainError(ErrorCode.TEMPLATE_UNSUPPORTED, error.message, { reason: 'workbook' });
    }),
  );
}

/** Asks where to save, then writes there: a closed dialog leaves no file behind. */
export function saveTo(
  destination: Promise<string | null>,
  write: (destination: string) => Promise<unknown>,
): Promise<SaveResult> {
  return withChoice(destination, async (path) => {
    await write(path);
    return { canceled: false };
  });
}
