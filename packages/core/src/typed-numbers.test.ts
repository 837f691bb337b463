/*
 * Tables that fix how typed text becomes a number. `parseNumber` alone settles separators.
 * `readFigure` sets codes and rates apart on top of it, and `readQuantity` and `cellNumber` narrow
 * the text first and then hand it to `readFigure`, so a change there moves three of the four
 * tables.
 */
import { describe, expect, it } from 'vitest';
import { cellNumber, parseNumber, readFigure, readQuantity } from './typed-numbers';

describe('typed numbers', () => {
  // A lone mark before three digits groups thousands, unless a zero leads: "1.234" is 1234,
  // "0.123" a fraction. "1234.567" is neither, and 400 nines overflow to Infinity, hence null.
  it.each<[string, number | null]>([
    ['1.234', 1234],
    ['1,234', 1234],
    ['1.23', 1.23],
    ['1.2345', 1.2345],
    ['0.123', 0.123],
    ['-0,123', -0.123],
    ['1,234,567.5', 1234567.5],
    ['1.234.567,5', 1234567.5],
    ['1234567.5', 1234567.5],
    [',5', 0.5],
    ['5,', 5],
    ['50%', 50],
    ['1.000 đ', 1000],
    ['+1 000₫', 1000],
    ['-2,5', -2.5],
    ['1234.567', null],
    ['12.34,5', null],
    ['1.2.3', null],
    ['1-2', null],
    ['abc', null],
    ['.', null],
    ['', null],
    ['9'.repeat(400), null],
  ])('reads %s as %s', (text, number) => {
    expect(parseNumber(text)).toBe(number);
  });

  // Fifteen digits in a row are a code, yet 2e15 passes: without its trailing zeros one digit is
  // left.
  it.each<[string, number | null]>([
    ['500.000 đồng', 500000],
    ['(200.000) đ', -200000],
    ['– 50.000', -50000],
    ['8,2 %', 0.082],
    ['05', 5],
    ['0,05', 0.05],
    ['012', null],
    ['12/5', null],
    ['19036825672019', 19036825672019],
    ['190367256720191', null],
    ['9704 3668 1234 5679', null],
    ['2.000.000.000.000.000', 2e15],
  ])('takes %j for the amount or rate %j', (text, value) => {
    expect(readFigure(text)?.value ?? null).toBe(value);
  });

  it.each<[string, number | null]>([
    ['20 cái', 20],
    ['50.000đ/kg', 50000],
    ['250.000 đ/m2', 250000],
    ['25.000/kg', 25000],
    ['12/QĐ', null],
    ['1.500,5m2', 1500.5],
    ['9A', null],
    ['1,5 triệu', 1500000],
    ['650k', 650000],
    ['2,3 tỷ đồng', 2300000000],
    ['1 triệu rưỡi', null],
    ['2 nghìn tỷ', null],
    ['5 chục', null],
    ['0912345678 gọi', null],
  ])('counts %j as %j', (text, value) => {
    expect(readQuantity(text)?.value ?? null).toBe(value);
  });

  // "+84.000" stays a number because a phone number needs nine or ten digits behind +84.
  it.each([
    ['1 234 567', 1234567],
    ['+84.000', 84000],
    ['07', null],
    ['0912 345 678', null],
    ['+84 912 345 678', null],
    ['12 15', null],
    ['100\n200', null],
  ])('makes of %j, typed into a cell, %j', (text, number) => {
    expect(cellNumber(text)).toBe(number);
  });
});
