/*
 * Checks how a file name decides what renderFile gives back: an image becomes a single page, a
 * workbook is laid out, and other names lead to null.
 */
import { expect, it } from 'vitest';
import { createFontMetrics } from './font-metrics';
import { renderFile } from './render-file';
import { packageOf } from './xlsx/test-file';

const metrics = createFontMetrics(() => null);
/**
 * The view covers 1, 2, 253, 254 in the middle of a larger buffer, so the data URL expected below
 * fails if the encoder takes the whole buffer.
 */
const bytes = new Uint8Array([0, 1, 2, 253, 254, 255]).subarray(1, 5);

it('shows a picture whole inside the margins of a page', () => {
  const rendered = renderFile(bytes, 'Ảnh chụp.2024.JPG', { metrics })!;
  expect(rendered.images).toEqual({ i1: 'data:image/jpeg;base64,AQL9/g==' });
  const [page] = rendered.pages;
  expect(page).toMatchObject({ width: 595.3, height: 841.9 });
  expect(page!.items).toEqual([
    expect.objectContaining({ type: 'image', image: 'i1', x: 36, y: 36, isContained: true, crop: null }),
  ]);
  const [picture] = page!.items;
  // A margin of 36 on both sides leaves 595.3 - 72 = 523.3 by 841.9 - 72 = 769.9; closeTo absorbs
  // the rounding of floating point.
  expect(picture).toMatchObject({
    width: expect.closeTo(523.3, 6),
    height: expect.closeTo(769.9, 6),
  });
});

it.each(['scan.tiff', 'notes.txt', 'README', ''])('has no pages for %j', (fileName) => {
  expect(renderFile(bytes, fileName, { metrics })).toBeNull();
});

it('goes by the name, but shows no workbook that calls itself a Word file', () => {
  const workbook = packageOf(['<sheetData/>']).save();
  expect(renderFile(workbook, 'Báo giá.XLSX', { metrics })?.pages).toHaveLength(1);
  expect(renderFile(workbook, 'Báo giá.docx', { metrics })).toBeNull();
});
