/*
 * Composes the alignment page as plain page items in points, so that it can be printed like any
 * rendered document. Positions count from the top left corner, with y growing downwards. The frame
 * follows the size of the page, while the text and the rulers keep fixed places inside it.
 */
import type { Size } from '@qor/core/printing';
import { POINTS_PER_MM } from '@qor/core/units';
import type { LineItem, RenderedPage, TextItem } from '@qor/office/page-model';
import { uiTexts } from '../../texts/ui-texts';

const BLACK = '000000';
/**
 * 20 mm, about 56.7 points, from each edge of the page.
 */
const FRAME = 20 * POINTS_PER_MM;
const LEFT = FRAME + 24;
const RULER_MM = 100;
const TICK_EVERY_MM = 10;
const LONG_TICK_EVERY_MM = 50;
const THIN = 0.5;

function line(x1: number, y1: number, x2: number, y2: number, width: number): LineItem {
  return { type: 'line', x1, y1, x2, y2, width, color: BLACK, dash: null, isDouble: false };
}

/**
 * Rows start at FRAME + 30 and are 18 points apart: row 6 lies at FRAME + 138, and row 7 would
 * already pass the upper ruler at FRAME + 150.
 */
function textLine(text: string, row: number): TextItem {
  const isTitle = row === 0;
  return {
    type: 'text',
    x: LEFT,
    y: FRAME + 30 + 18 * row,
    text,
    width: 0,
    font: {
      name: 'Arial',
      size: isTitle ? 14 : 11,
      bold: isTitle,
      italic: false,
      underline: false,
      strike: false,
      color: BLACK,
      vertical: null,
      spacing: 0,
    },
  };
}

function rulers(): LineItem[] {
  const across = FRAME + 150;
  const down = FRAME + 170;
  const length = RULER_MM * POINTS_PER_MM;
  const lines = [line(LEFT, across, LEFT + length, across, 1), line(LEFT, down, LEFT, down + length, 1)];
  // Both ends are included, which gives 11 ticks on each ruler, with long ones at 0, 50 and 100
  // mm.
  for (let mm = 0; mm <= RULER_MM; mm += TICK_EVERY_MM) {
    const at = mm * POINTS_PER_MM;
    const tick = mm % LONG_TICK_EVERY_MM === 0 ? 8 : 4;
    lines.push(line(LEFT + at, across, LEFT + at, across - tick, THIN));
    lines.push(line(LEFT, down + at, LEFT - tick, down + at, THIN));
  }
  return lines;
}

/** A frame and two rulers: measured on the paper, they tell how far a printer shifts and shrinks its pages. */
export function testPage({ width, height }: Size): RenderedPage {
  const { testTitle, testLines } = uiTexts.pages.dialog;
  const right = width - FRAME;
  const bottom = height - FRAME;
  const frame = [
    line(FRAME, FRAME, right, FRAME, THIN),
    line(FRAME, bottom, right, bottom, THIN),
    line(FRAME, FRAME, FRAME, bottom, THIN),
    line(right, FRAME, right, bottom, THIN),
  ];
  // The map hands each text its index as the row, so the title has to come first to be set large
  // and bold.
  return { width, height, items: [...frame, ...[testTitle, ...testLines].map(textLine), ...rulers()] };
}
