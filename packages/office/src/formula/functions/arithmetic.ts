import { steady } from '../precision';
import { type CellValue, DIVISION_ERROR, fail, NUMBER_ERROR, toNumber } from '../values';
import type { EagerFunction } from './arguments';

type Rule = (size: number) => number;

/**
 * Rounds the size of a number and gives it its sign back. The size is made steady first, so that 1.005, which
 * is a little less in binary, still becomes 1.01.
 */
export function rounded(value: number, digits: number, rule: Rule): number {
  const places = Math.trunc(digits);
  const factor = 10 ** Math.abs(places);
  const size = Math.abs(value);
  const result = places < 0 ? rule(steady(size / factor)) * factor : rule(steady(size * factor)) / factor;
  if (!Number.isFinite(result)) fail(NUMBER_ERROR);
  return value < 0 ? 0 - result : result;
}

/** Halves go up, and as only sizes are rounded, away from zero. */
export const toNearest: Rule = (size) => Math.round(size);

function rounding(rule: Rule): EagerFunction {
  return (value, digits = 0) => rounded(toNumber(value), toNumber(digits), rule);
}

function positive(value: CellValue): number {
  const number = toNumber(value);
  return number > 0 ? number : fail(NUMBER_ERROR);
}

/** Both numbers of a division, which may not be by zero. */
function division(value: CellValue, divisor: CellValue): [number, number] {
  const dividend = toNumber(value);
  return [dividend, toNumber(divisor) || fail(DIVISION_ERROR)];
}

/** The multiple of a step that the rule chooses. */
function multiple(value: number, step: number, rule: Rule): number {
  return steady(rule(steady(value / step)) * step);
}

function root(value: CellValue): number {
  const number = toNumber(value);
  return number < 0 ? fail(NUMBER_ERROR) : Math.sqrt(number);
}

function modulo(value: CellValue, divisor: CellValue): number {
  const [dividend, by] = division(value, divisor);
  return dividend - by * Math.floor(dividend / by);
}

function quotient(value: CellValue, divisor: CellValue): number {
  const [dividend, by] = division(value, divisor);
  return Math.trunc(dividend / by);
}

function toMultiple(rule: Rule): EagerFunction {
  return (value, step = 1) => {
    const number = toNumber(value);
    const size = toNumber(step);
    return size === 0 ? 0 : multiple(number, size, rule);
  };
}

export const ARITHMETIC: Readonly<Record<string, EagerFunction>> = {
  ROUND: rounding(toNearest),
  ROUNDUP: rounding(Math.ceil),
  ROUNDDOWN: rounding(Math.floor),
  TRUNC: rounding(Math.floor),
  INT: (value) => Math.floor(toNumber(value)),
  ABS: (value) => Math.abs(toNumber(value)),
  SIGN: (value) => Math.sign(toNumber(value)),
  SQRT: root,
  POWER: (value, power) => toNumber(value) ** toNumber(power),
  EXP: (value) => Math.exp(toNumber(value)),
  LN: (value) => Math.log(positive(value)),
  LOG10: (value) => Math.log10(positive(value)),
  PI: () => Math.PI,
  MOD: modulo,
  QUOTIENT: quotient,
  CEILING: toMultiple(Math.ceil),
  FLOOR: (value, step = 1) => multiple(...division(value, step), Math.floor),
  MROUND: toMultiple(Math.round),
};
