/*
 * Gives the ribbon its dropdowns for picking a colour and a border. Both pickers remember the last
 * choice in local state, show it on the face of the dropdown and repeat it through `onMain`, while
 * the panel reports a new choice through `onPick`. A custom colour or a line style set in the
 * panel is only stored at first, and goes out with the next pick that uses it. The border icons on
 * the face and in the menu come from one table of presets, drawn over the same six lines.
 */
import type { LineStyle, SheetBorderKind } from '@qor/core/editing';
import { type ReactNode, useState } from 'react';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Icon } from '../../ui/icon';
import { MenuItemButton, ToolbarDropdown, ToolSelect } from './controls';

const texts = uiTexts.sheet;

/**
 * Four rows of ten colours, flattened to one list of 40. The picker uses the colours as React
 * keys, so a colour must not occur twice. They have no "#", like the colours that `onPick` passes
 * on.
 */
const SHEET_PALETTE = [
  '000000 434343 666666 999999 B7B7B7 CCCCCC D9D9D9 EFEFEF F3F3F3 FFFFFF',
  'C00000 FF0000 FFC000 FFFF00 92D050 00B050 00B0F0 0070C0 002060 7030A0',
  'FCE4D6 FFF2CC E2EFDA DDEBF7 D9E1F2 EDEDED F8CBAD FFE699 C6E0B4 BDD7EE',
  'F4B084 FFD966 A9D08E 9BC2E6 8EA9DB C65911 BF8F00 548235 2F75B5 305496',
].flatMap((row) => row.split(' '));

interface ColorInputProps {
  label: string;
  /** Six hexadecimal digits in upper case, as edits carry them. */
  color: string;
  onChange(color: string): void;
}

/**
 * The browser's colour input works with "#" and lower-case digits, so the value is converted both
 * ways: "C00000" goes in as "#C00000", and "#c00000" comes back as "C00000".
 */
function ColorInput({ label, color, onChange }: ColorInputProps) {
  return (
    <input
      type="color"
      className="ribbon-color-input"
      aria-label={label}
      value={`#${color}`}
      onChange={({ target }) => onChange(target.value.slice(1).toUpperCase())}
    />
  );
}

interface PaletteColorPickerProps {
  label: string;
  icon: ReactNode;
  /**
   * Read on the first render only, as the start of both states below. A later change of this prop
   * doesn't alter the colour shown.
   */
  startColor: string;
  onPick(color: string): void;
  /** Offers to take the colour away. */
  onNoFill?(): void;
}

export function PaletteColorPicker({ label, icon, startColor, onPick, onNoFill }: PaletteColorPickerProps) {
  const [current, setCurrent] = useState(startColor);
  // Kept apart from `current`, so that trying colours in the input neither recolours the face nor
  // reports anything before the button beside it is pressed.
  const [custom, setCustom] = useState(startColor);

  function pick(color: string, close: () => void): void {
    close();
    setCurrent(color);
    onPick(color);
  }

  const face = (
    <span className="ribbon-color">
      {icon}
      <span className="ribbon-color__current" style={{ background: `#${current}` }} />
    </span>
  );
  // `onMain` applies the current colour again without opening a choice. It needs no `pick`, since
  // neither the panel nor `current` has to change.
  return (
    <ToolbarDropdown label={label} icon={face} width="16rem" onMain={() => onPick(current)}>
      {(close) => (
        <>
          <div className="ribbon-palette">
            {SHEET_PALETTE.map((color) => (
              <button
                key={color}
                type="button"
                className="ribbon-palette__color"
                style={{ background: `#${color}` }}
                aria-label={texts.colorOf(label, color)}
                title={`#${color}`}
                onClick={() => pick(color, close)}
              />
            ))}
          </div>
          {onNoFill && (
            <MenuItemButton
              icon={<Icon name="close" />}
              text={texts.noFill}
              onClick={() => {
                close();
                // `current` stays as it was, so the main action still applies the last colour
                // after the fill was taken away.
                onNoFill();
              }}
            />
          )}
          <div className="ribbon-panel__footer">
            <span>{texts.otherColor}</span>
            <ColorInput label={texts.otherColor} color={custom} onChange={setCustom} />
            <Button variant="secondary" onClick={() => pick(custom, close)}>
              {texts.use}
            </Button>
          </div>
        </>
      )}
    </ToolbarDropdown>
  );
}

export interface BorderLineChoice {
  style: LineStyle;
  color: string;
}

interface BorderPickerProps<Kind extends SheetBorderKind> {
  kinds: readonly Kind[];
  /** Without them a pick comes without a line. */
  lineStyles?: readonly LineStyle[];
  /**
   * `'bottom'` is allowed besides `Kind` because it is the starting choice: the main action can
   * report it before anything was picked, even if `kinds` doesn't list it.
   */
  onPick(kind: Kind | 'bottom', line?: BorderLineChoice): void;
}

export function BorderPicker<Kind extends SheetBorderKind>({
  kinds,
  lineStyles,
  onPick,
}: BorderPickerProps<Kind>) {
  const [last, setLast] = useState<Kind | 'bottom'>('bottom');
  // Changing the style or colour reports nothing by itself. The line goes with the next kind
  // picked, or with the last kind when the main action repeats it.
  const [line, setLine] = useState<BorderLineChoice>({ style: 'thin', color: '000000' });

  function pick(kind: Kind | 'bottom'): void {
    setLast(kind);
    // Gives `undefined` when `lineStyles` is left out. An empty list still counts as given, here
    // and for the footer.
    onPick(kind, lineStyles && line);
  }

  return (
    <ToolbarDropdown
      label={texts.borders}
      icon={<BorderPresetIcon kind={last} />}
      width="16rem"
      onMain={() => pick(last)}
    >
      {(close) => (
        <>
          {kinds.map((kind) => (
            <MenuItemButton
              key={kind}
              icon={<BorderPresetIcon kind={kind} />}
              text={texts.borderKinds[kind]}
              onClick={() => {
                close();
                pick(kind);
              }}
            />
          ))}
          {lineStyles && (
            <div className="ribbon-panel__footer">
              <span>{texts.lineStyle}</span>
              <ToolSelect
                label={texts.lineStyle}
                items={lineStyles.map((style) => [style, texts.lineStyles[style]])}
                value={line.style}
                onPick={(style) => setLine({ ...line, style })}
              />
              <ColorInput
                label={texts.lineColor}
                color={line.color}
                onChange={(color) => setLine({ ...line, color })}
              />
            </div>
          )}
        </>
      )}
    </ToolbarDropdown>
  );
}

/**
 * Paths in a 16 by 16 view box: the edges run from 2 to 14, and the inner lines cross at 8.
 */
const LINE_PATHS = {
  top: 'M2 2H14',
  bottom: 'M2 14H14',
  left: 'M2 2V14',
  right: 'M14 2V14',
  horizontal: 'M2 8H14',
  vertical: 'M8 2V14',
};
type IconLine = keyof typeof LINE_PATHS;

const EDGES = ['top', 'bottom', 'left', 'right'] as const;
const ALL_LINES = [...EDGES, 'horizontal', 'vertical'] as const;

interface BorderPreset {
  lines: readonly IconLine[];
  /**
   * Has an effect just for lines that are also in `lines`; one named here alone is still drawn
   * dashed.
   */
  heavy?: readonly IconLine[];
  /**
   * Adds a second stroke above the bottom edge, so it belongs with presets that draw `bottom`.
   */
  isDouble?: boolean;
}

/**
 * The `Record` type makes a new border kind fail to compile until it has a preset here.
 */
const BORDER_PRESETS: Readonly<Record<SheetBorderKind, BorderPreset>> = {
  none: { lines: [] },
  all: { lines: ALL_LINES },
  outside: { lines: EDGES },
  thickOutside: { lines: EDGES, heavy: EDGES },
  inside: { lines: ['horizontal', 'vertical'] },
  horizontal: { lines: ['horizontal'] },
  vertical: { lines: ['vertical'] },
  top: { lines: ['top'] },
  bottom: { lines: ['bottom'] },
  left: { lines: ['left'] },
  right: { lines: ['right'] },
  doubleBottom: { lines: ['bottom'], isDouble: true },
  thickBottom: { lines: ['bottom'], heavy: ['bottom'] },
  topBottom: { lines: ['top', 'bottom'] },
  topThickBottom: { lines: ['top', 'bottom'], heavy: ['bottom'] },
  topDoubleBottom: { lines: ['top', 'bottom'], isDouble: true },
};

/**
 * Draws all six lines for any kind, those outside the preset thin, dashed and faint, so `none`
 * still shows a grid. For a double bottom, strokes 1.3 wide at 14 and 11.6 leave a gap of 1.1
 * between them.
 */
function BorderPresetIcon({ kind }: { kind: SheetBorderKind }) {
  const { lines, heavy = [], isDouble } = BORDER_PRESETS[kind];
  return (
    <svg width={18} height={18} viewBox="0 0 16 16" stroke="currentColor" aria-hidden="true">
      {ALL_LINES.map((line) =>
        lines.includes(line) ? (
          <path key={line} d={LINE_PATHS[line]} strokeWidth={heavy.includes(line) ? 2.6 : 1.3} />
        ) : (
          <path key={line} d={LINE_PATHS[line]} strokeWidth={0.8} strokeDasharray="1 1.5" opacity={0.55} />
        ),
      )}
      {isDouble && <path d="M2 11.6H14" strokeWidth={1.3} />}
    </svg>
  );
}
