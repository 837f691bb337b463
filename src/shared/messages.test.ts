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
  expect(value.files[0]!.content).toBe(pdf);
});

it('knows an absent value from null', () => {
  expect(decodeMessage(encodeMessage(undefined))).toBeUndefined();
  expect(decodeMessage(encodeMessage(null))).toBeNull();
});

it('refuses a message that was cut', () => {
  const message = encodeMessage({ a: new Uint8Array(100) });
  expect(() => decodeMessage(message.subarray(0, message.length - 1))).toThrow();
});
