/*
 * Draws a button per colour as a radio group. A click reports its own colour, while an arrow key
 * moves the focus to a neighbour and reports that one at once. The parent must hand the new
 * `value` back, because the checked mark and the single Tab stop both follow it.
 */
import { COLORS, type Color, colorVar } from '@qor/core/colors';
import type { KeyboardEvent } from 'react';
import { uiTexts } from '../texts/ui-texts';
import './controls.css';

const COLOR_LABELS: Readonly<Record<Color, string>> = Object.freeze({
  slate: 'Xám',
  blue: 'Xanh dương',
  teal: 'Xanh ngọc',
  green: 'Xanh lá',
  amber: 'Vàng',
  orange: 'Cam',
  rose: 'Hồng',
  violet: 'Tím',
});

const STEPS: Readonly<Record<string, number>> = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 };

export function ColorPicker({ value, onChange }: { value: Color; onChange(color: Color): void }) {
  /** Tab reaches the chosen colour only; the arrows lead on from it. */
  function onKeyDown(event: KeyboardEvent<HTMLElement>): void {
    const step = STEPS[event.key];
    // Other keys, Tab among them, keep what the browser does with them.
    if (!step) return;
    event.preventDefault();
    const swatches = [...event.currentTarget.querySelectorAll('button')];
    // Adding the length keeps the sum from going below zero: with 8 colours, left from index 0
    // gives (0 - 1 + 8) % 8 = 7. The buttons are drawn in the order of `COLORS`, so one index
    // serves both.
    const index =
      (swatches.indexOf(event.target as HTMLButtonElement) + step + COLORS.length) % COLORS.length;
    swatches[index]!.focus();
    onChange(COLORS[index]!);
  }

  return (
    <div role="radiogroup" aria-label={uiTexts.common.color} className="color-picker" onKeyDown={onKeyDown}>
      {COLORS.map((color) => (
        // biome-ignore lint/a11y/useSemanticElements: a radio input can't be drawn as a swatch
        <button
          key={color}
          type="button"
          role="radio"
          aria-checked={color === value}
          aria-label={COLOR_LABELS[color]}
          title={COLOR_LABELS[color]}
          tabIndex={color === value ? 0 : -1}
          className="color-picker__swatch"
          style={{ backgroundColor: colorVar(color) }}
          onClick={() => onChange(color)}
        />
      ))}
    </div>
  );
}
