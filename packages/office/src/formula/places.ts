import { Failure, Matrix, type SingleValue, type Value } from './values';

export function isArea(value: Value): value is Matrix {
  return value instanceof Matrix && value.flat().length > 1;
}

/** A single row, column or value serves every place; where a value is missing the place is empty. */
function valueAt(operand: Value, row: number, column: number): SingleValue {
  if (!(operand instanceof Matrix)) return operand ?? null;
  return operand.at(operand.height === 1 ? 0 : row, operand.width === 1 ? 0 : column);
}

function attempt(work: () => SingleValue): SingleValue {
  try {
    return work();
  } catch (error) {
    if (error instanceof Failure) return error.error;
    throw error;
  }
}

/** Works place by place through areas. An error is the value of its place and does not end the rest. */
export function placeByPlace(
  operands: readonly Value[],
  calculate: (values: readonly SingleValue[]) => SingleValue,
): Matrix {
  let height = 1;
  let width = 1;
  for (const operand of operands) {
    if (!(operand instanceof Matrix)) continue;
    height = Math.max(height, operand.height);
    width = Math.max(width, operand.width);
  }
  const results: SingleValue[] = [];
  for (let row = 0; row < height; row += 1) {
    for (let column = 0; column < width; column += 1) {
      results.push(attempt(() => calculate(operands.map((operand) => valueAt(operand, row, column)))));
    }
  }
  return new Matrix(results, width);
}
