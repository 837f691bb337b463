import { type CellValue, Failure, Matrix, type SingleValue } from './values';

export function isArea(value: CellValue): value is Matrix {
  return value instanceof Matrix && value.flat().length > 1;
}

/** A single row, column or value serves every place; where a value is missing the place is empty. */
function readerOf(operand: CellValue): (row: number, column: number) => SingleValue {
  if (!(operand instanceof Matrix)) return () => operand ?? null;
  const { height, width } = operand;
  return (row, column) => operand.at(height === 1 ? 0 : row, width === 1 ? 0 : column);
}

function sizeAlong(operands: readonly CellValue[], side: 'height' | 'width'): number {
  return Math.max(1, ...operands.map((operand) => (operand instanceof Matrix ? operand[side] : 1)));
}

/**
 * Works through areas place by place. An error is the value of its place and does not end the rest. The values are
 * given in one list that serves every place, so `calculate` must not keep it.
 */
export function placeByPlace(
  operands: readonly CellValue[],
  calculate: (values: readonly SingleValue[]) => SingleValue,
): Matrix {
  const readers = operands.map(readerOf);
  const values: SingleValue[] = [];
  const results: SingleValue[] = [];
  const height = sizeAlong(operands, 'height');
  const width = sizeAlong(operands, 'width');
  for (let row = 0; row < height; row += 1) {
    for (let column = 0; column < width; column += 1) {
      for (let index = 0; index < readers.length; index += 1) values[index] = readers[index]!(row, column);
      try {
        results.push(calculate(values));
      } catch (error) {
        if (!(error instanceof Failure)) throw error;
        results.push(error.error);
      }
    }
  }
  return new Matrix(results, width);
}
