import type { CellError } from './values';

/**
 * A formula that cannot be read or worked out. Its message is never shown: the cell keeps the result that the
 * file holds.
 */
export class FormulaError extends Error {
  override readonly name: string = 'FormulaError';
}

/** A choice that other programs offer and this one does not. A cell without a result shows the error instead. */
export class UnsupportedChoice extends FormulaError {
  override readonly name = 'UnsupportedChoice';
  readonly error: CellError;

  constructor(error: CellError) {
    super(error.code);
    this.error = error;
  }
}

export function unsupported(error: CellError): never {
  throw new UnsupportedChoice(error);
}
