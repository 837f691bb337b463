import { DomainError, ErrorCode } from '@qor/core/errors';
import type { FormulaProblem } from '../calculation/check';

/** Why a sheet cannot be changed as asked. The window has a text for each. */
export type RefusalReason =
  | 'kind'
  | 'sheet'
  | 'range'
  | 'rows'
  | 'table'
  | 'merged'
  | 'mergedColumn'
  | 'one'
  | 'overlap'
  | 'content'
  | 'notMerged'
  | 'cutSheet'
  | `formula_${FormulaProblem}`;

export function refuse(reason: RefusalReason): never {
  throw new DomainError(ErrorCode.SHEET_EDIT, 'The sheet cannot be changed like this', { reason });
}
