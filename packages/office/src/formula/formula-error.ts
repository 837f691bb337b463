/**
 * A formula that cannot be read or worked out. Its message is never shown: the cell keeps the result that the
 * file holds.
 */
export class FormulaError extends Error {
  override readonly name = 'FormulaError';
}
