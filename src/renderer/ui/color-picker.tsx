import { COLORS, type Color, colorVar } from '@qor/core/colors';
import './color-picker.css';
import { uiTexts } from '../texts/ui-texts';
import { COLOR_LABELS } from './color-labels';

export function ColorPicker({ value, onChange }: { value: Color; onChange(color: Color): void }) {
  return (
    <div role="radiogroup" aria-label={uiTexts.common.color} className="color-picker">
      {COLORS.map((color) => (
        // biome-ignore lint/a11y/useSemanticElements: a radio input can't be drawn as a swatch
        <button
          key={color}
          type="button"
          role="radio"
          aria-checked={color === value}
          aria-label={COLOR_LABELS[color]}
          title={COLOR_LABELS[color]}
          className="color-picker__swatch"
          style={{ backgroundColor: colorVar(color) }}
          onClick={() => onChange(color)}
        />
      ))}
    </div>
  );
}
