/*
 * Sends values through `encodeMessage` and back through `decodeMessage`, covering byte arrays,
 * packed pages, long text and absent values, and checks that a shortened message throws.
 */
import { rectItem, textItem } from '@qor/office/page-items';
import { expect, it } from 'vitest';
import { decodeMessage, encodeMessage } from './messages';

it('carries byte arrays at any depth as they are, and everything else as plain data', () => {
  const pdf = new Uint8Array([1, 2, 255]);
  const value = {
    files: [{ name: 'Đơn.docx', content: pdf }, { content: new Uint8Array() }],
    bytes: [[['value'], 9]],
  };
  expect(decodeMessage(encodeMessage(value))).toEqual(value);
  expect(decodeMessage(encodeMessage(pdf))).toEqual(pdf);
  // Encoding puts null in place of the bytes in a copy; the caller's value must keep its own
  // array.
  expect(value.files[0]!.content).toBe(pdf);
});

it('carries pages whole, at a fraction of their size as JSON', () => {
  const fonts = [13, 14].map((size) => ({ name: 'Times New Roman', size }));
  // Thirds have no short decimal form, so they show that positions return exactly.
  const word = (at: number) => textItem(at / 3, 20.5, `từ ${at}`, 9.25, fonts[at % 2]!);
  const turned = { ...word(1), turn: { angle: 90, x: 1, y: 2 } };
  const items = [word(0), rectItem(1, 2, 3, 4), turned, ...Array.from({ length: 500 }, (_, at) => word(at))];
  const value = {
    file: Uint8Array.of(1),
    pages: [items, []].map((items) => ({ width: 5, height: 8, items, sheet: 'A' })),
  };
  const message = encodeMessage(value);
  expect(decodeMessage(message)).toStrictEqual(value);
  expect(message.length).toBeLessThan(JSON.stringify(value).length / 3);
});

it('keeps every letter of a long text whole', () => {
  // Nine bytes of UTF-8 per round, 450,000 in all, so some of the 32 KiB pieces end inside a
  // letter.
  const text = 'ệ𝄞đ'.repeat(50_000);
  expect(decodeMessage(encodeMessage(text)) === text).toBe(true);
});

it('knows an absent value from null', () => {
  // JSON drops the `value` key here, and reading the missing key gives `undefined` again.
  expect(decodeMessage(encodeMessage(undefined))).toBeUndefined();
  expect(decodeMessage(encodeMessage(null))).toBeNull();
});

it('refuses a message that was cut', () => {
  const message = encodeMessage({ a: new Uint8Array(100) });
  expect(() => decodeMessage(message.subarray(0, message.length - 1))).toThrow();
});
