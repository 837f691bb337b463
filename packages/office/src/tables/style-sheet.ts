import { COLUMN_KINDS, type ColumnKind, type TableTone } from '@qor/core/tables';
import { PLAIN_TYPEFACE } from '../font-metrics';
import { SPREADSHEET_NAMESPACE } from '../new-package';

/** The typeface and the colours of every report, in a workbook and on paper. */
export const TYPEFACE = PLAIN_TYPEFACE;
export const COLORS = Object.freeze({
  ink: '1F2A28',
  quiet: '5F6C69',
  white: 'FFFFFF',
  accent: '0F6B62',
  good: '1B6E3C',
  bad: 'B3261E',
  soft: 'DCEFEC',
  band: 'F5F8F7',
  line: 'D3DBD9',
});

const OWN_FORMATS = Object.freeze({ 164: '#,##0', 165: '#,##0.0', 166: 'dd/mm/yyyy' });
/** 0 (General) and 9 (0%) are built into every spreadsheet program. */
const FORMATS: Readonly<Record<ColumnKind, number>> = Object.freeze({
  text: 0,
  number: 164,
  decimal: 165,
  percent: 9,
  progress: 9,
  date: 166,
});

/** In the order in which a `border` must name them. */
const SIDES = ['left', 'right', 'top', 'bottom'] as const;
const TONES = ['plain', 'good', 'bad', 'quiet'] as const;

type ColorName = keyof typeof COLORS;

interface Look {
  font?: { size?: number; bold?: boolean; italic?: boolean; color?: ColorName };
  fill?: ColorName | undefined;
  borders?: readonly (typeof SIDES)[number][];
  format?: number;
  align?: 'center';
  vertical?: 'center' | 'top';
  wrap?: boolean;
  indent?: number;
  shrink?: boolean;
}

const rgb = (color: ColorName) => `rgb="FF${COLORS[color]}"`;

function fontXml({ size = 11, bold, italic, color = 'ink' }: Look['font'] = {}): string {
  const weight = `${bold ? '<b/>' : ''}${italic ? '<i/>' : ''}`;
  return `<font>${weight}<sz val="${size}"/><color ${rgb(color)}/><name val="${TYPEFACE}"/><family val="2"/></font>`;
}

function fillXml(color?: ColorName): string {
  if (!color) return '<fill><patternFill patternType="none"/></fill>';
  return `<fill><patternFill patternType="solid"><fgColor ${rgb(color)}/></patternFill></fill>`;
}

function borderXml(sides: Look['borders']): string {
  if (!sides) return '<border/>';
  const lines = SIDES.map((side) =>
    sides.includes(side) ? `<${side} style="thin"><color ${rgb('line')}/></${side}>` : `<${side}/>`,
  );
  return `<border>${lines.join('')}</border>`;
}

function alignmentXml({ align, vertical, wrap, indent, shrink }: Look): string {
  const attributes = Object.entries({
    horizontal: align,
    vertical,
    wrapText: wrap && 1,
    indent,
    shrinkToFit: shrink && 1,
  })
    .filter(([, value]) => value)
    .map(([name, value]) => ` ${name}="${value}"`);
  return attributes.length > 0 ? `<alignment${attributes.join('')}/>` : '';
}

function indexIn(entries: string[], entry: string): number {
  const known = entries.indexOf(entry);
  return known >= 0 ? known : entries.push(entry) - 1;
}

const listXml = (name: string, entries: readonly string[]) =>
  `<${name} count="${entries.length}">${entries.join('')}</${name}>`;

/** The lists of a style part. Each entry is kept once, so equal looks share one cell format. */
class Styles {
  readonly #fonts: string[] = [];
  /** Excel takes the first two fills for these, whatever the file says. */
  readonly #fills = [fillXml(), '<fill><patternFill patternType="gray125"/></fill>'];
  readonly #borders: string[] = [];
  readonly #formats: string[] = [];

  /** Answers the index of the look's cell format. */
  add(look: Look): number {
    const font = indexIn(this.#fonts, fontXml(look.font));
    const fill = indexIn(this.#fills, fillXml(look.fill));
    const border = indexIn(this.#borders, borderXml(look.borders));
    const ids = `numFmtId="${look.format ?? 0}" fontId="${font}" fillId="${fill}" borderId="${border}" xfId="0"`;
    const applied = 'applyNumberFormat="1" applyFont="1" applyFill="1" applyBorder="1" applyAlignment="1"';
    return indexIn(this.#formats, `<xf ${ids} ${applied}>${alignmentXml(look)}</xf>`);
  }

  toXml(): string {
    const formats = Object.entries(OWN_FORMATS).map(
      ([id, code]) => `<numFmt numFmtId="${id}" formatCode="${code}"/>`,
    );
    const lists = [
      listXml('numFmts', formats),
      listXml('fonts', this.#fonts),
      listXml('fills', this.#fills),
      listXml('borders', this.#borders),
      listXml('cellStyleXfs', ['<xf/>']),
      listXml('cellXfs', this.#formats),
      listXml('cellStyles', ['<cellStyle name="Normal" xfId="0" builtinId="0"/>']),
    ];
    return `<styleSheet xmlns="${SPREADSHEET_NAMESPACE}">${lists.join('')}</styleSheet>`;
  }
}

const styles = new Styles();
const MIDDLE = { vertical: 'center' } as const;
const CENTRED = { ...MIDDLE, align: 'center' } as const;
const INDENTED = { ...MIDDLE, indent: 1 } as const;

export const LOOKS = Object.freeze({
  plain: styles.add({}),
  title: styles.add({ font: { size: 18, bold: true, color: 'white' }, fill: 'accent', ...INDENTED }),
  note: styles.add({ font: { color: 'white' }, fill: 'accent', ...INDENTED }),
  heading: styles.add({ font: { size: 13, bold: true, color: 'accent' }, ...MIDDLE }),
  paragraph: styles.add(MIDDLE),
  header: styles.add({
    font: { bold: true, color: 'white' },
    fill: 'accent',
    borders: SIDES,
    wrap: true,
    ...CENTRED,
  }),
  group: styles.add({
    font: { bold: true, color: 'accent' },
    fill: 'soft',
    borders: ['top', 'bottom'],
    ...INDENTED,
  }),
  figureLabel: styles.add({
    font: { size: 10, color: 'quiet' },
    fill: 'band',
    borders: ['left', 'right', 'top'],
    ...CENTRED,
  }),
  figureValue: styles.add({
    font: { size: 18, bold: true, color: 'accent' },
    fill: 'band',
    borders: ['left', 'right', 'bottom'],
    // A tile is as wide as the table's column under it, and a figure must never lose a digit at its edges.
    shrink: true,
    ...CENTRED,
  }),
});

function tableLook(kind: ColumnKind, tone: (typeof TONES)[number], isBand: boolean, isSub: boolean): Look {
  const plainColor = isSub ? 'quiet' : 'ink';
  return {
    font: {
      size: isSub ? 10 : 11,
      italic: isSub,
      bold: tone === 'good' || tone === 'bad',
      color: tone === 'plain' ? plainColor : tone,
    },
    fill: isBand ? 'band' : undefined,
    borders: SIDES,
    format: FORMATS[kind],
    ...(kind === 'text' ? { ...INDENTED, wrap: true } : CENTRED),
  };
}

/** By kind, tone, band and sub row. */
const TABLE_LOOKS = COLUMN_KINDS.map((kind) =>
  TONES.map((tone) =>
    [false, true].map((isBand) =>
      [false, true].map((isSub) => styles.add(tableLook(kind, tone, isBand, isSub))),
    ),
  ),
);

export function cellLook(
  kind: ColumnKind,
  { tone, isBand, isSub }: { tone?: TableTone | undefined; isBand?: boolean; isSub?: boolean },
): number {
  const looks = TABLE_LOOKS[COLUMN_KINDS.indexOf(kind)]![TONES.indexOf(tone ?? 'plain')]!;
  return looks[isBand ? 1 : 0]![isSub ? 1 : 0]!;
}

/** A paragraph over several lines. Added last, so that every other look keeps its index. */
export const LONG_PARAGRAPH = styles.add({ ...MIDDLE, wrap: true });

const TALL_LOOKS = new Map(
  TONES.flatMap((tone) =>
    [false, true].flatMap((isBand) =>
      [false, true].map((isSub): [look: number, tall: number] => [
        cellLook('text', { tone: tone === 'plain' ? undefined : tone, isBand, isSub }),
        styles.add({ ...tableLook('text', tone, isBand, isSub), vertical: 'top' }),
      ]),
    ),
  ),
);

/** The look of a text that is higher than its row: the first lines show, not those in its middle. */
export const tallLook = (look: number) => TALL_LOOKS.get(look) ?? look;

/** Of cells whose figures are texts. */
export const TYPED_TEXT = styles.add({ format: 49 });

/** The style part of every report workbook. */
export const STYLE_SHEET = styles.toXml();
