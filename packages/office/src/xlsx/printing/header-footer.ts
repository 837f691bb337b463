import { toDateKey, toTimeKey } from '@qor/core/dates';
import { formatDay } from '@qor/core/formats';
import type { Font } from '../../font-metrics';
import { stackedTextItems } from '../../page-items';
import type { TextItem } from '../../page-model';
import { layoutLines, type TextRun } from '../../text-layout';
import { attribute, element, first, isYes, textOf } from '../../xml';
import { readColor } from '../colors';
import { unescaped } from '../escapes';
import type { Sheet } from '../sheet';
import type { SheetPageSetup } from './plan';
import type { ScaledSheet } from './printed-sheet';

/**
 * A font, a size, a colour of its own or "01+000" of the theme, a code of one sign, or text. An "&" before anything
 * else matches nothing and is lost.
 */
const TOKEN =
  /&"([^",]*)(?:,([^"]*))?"|&(\d{1,3})|&K([0-9A-F]{6}|\d\d[+-]\d{3})|&([LCRBIU&PNAFDTZSEXYG])|([^&]+)/g;
const SECTIONS = Object.freeze({ L: 'left', C: 'center', R: 'right' } as const);
const SWITCHES: ReadonlyMap<string, 'bold' | 'italic' | 'underline'> = new Map([
  ['B', 'bold'],
  ['I', 'italic'],
  ['U', 'underline'],
]);

type Section = keyof typeof SECTIONS;

const isSection = (code: string | undefined): code is Section => code !== undefined && code in SECTIONS;

/** A colour of the theme is followed by how much lighter or darker it is, in hundredths: "04-025". */
function colorOf(code: string, theme: readonly string[]): string | null {
  const [, index, tint] = /^(\d\d)([+-]\d{3})$/.exec(code) ?? [];
  if (!index) return code;
  return readColor(
    element('color', { theme: String(Number(index)), tint: String(Number(tint) / 100) }),
    theme,
  );
}

/** The font after a token; most leave it as it is. */
function changedFont(
  font: Font,
  [, name, style = '', size, color, code = '']: RegExpMatchArray,
  theme: readonly string[],
): Font {
  if (name !== undefined) {
    return {
      ...font,
      name: name === '-' ? font.name : name,
      bold: /bold/i.test(style),
      italic: /italic/i.test(style),
    };
  }
  if (size) return { ...font, size: Number(size) };
  if (color) return { ...font, color: colorOf(color, theme) };
  const switched = SWITCHES.get(code);
  return switched ? { ...font, [switched]: !font[switched] } : font;
}

/** Reads the codes of a header or footer. `values` holds what "&P" and its like print; other codes print nothing. */
export function parseHeader(
  text: string,
  base: Font,
  values: Readonly<Record<string, string>>,
  theme: readonly string[],
): Record<Section, TextRun[]> {
  const sections: Record<Section, TextRun[]> = { L: [], C: [], R: [] };
  let runs = sections.C;
  let font = base;
  for (const token of text.matchAll(TOKEN)) {
    const [code, plain] = token.slice(5);
    if (isSection(code)) runs = sections[code];
    font = isSection(code) ? base : changedFont(font, token, theme);
    const printed = code === '&' ? '&' : (plain ?? values[code ?? '']);
    if (printed) runs.push({ text: printed, font });
  }
  return sections;
}

/** Sheets may have a header and a footer of their own for the first page, and for those with even numbers. */
function kindOf({ root }: Sheet, isFirst: boolean, number: number): 'first' | 'even' | 'odd' {
  const has = (name: string) => isYes(attribute(first(root, 'headerFooter'), name));
  if (isFirst && has('differentFirst')) return 'first';
  return number % 2 === 0 && has('differentOddEven') ? 'even' : 'odd';
}

/** The header and the footer of one of `count` pages. */
export function headerFooterItems(
  scaled: ScaledSheet,
  page: SheetPageSetup,
  index: number,
  count: number,
): TextItem[] {
  const { sheet, metrics, normal, now } = scaled;
  const number = page.firstNumber + index;
  const kind = kindOf(sheet, index === 0, number);
  const values = {
    ...{ P: String(number), N: String(count), A: sheet.name },
    ...{ D: formatDay(toDateKey(now)), T: toTimeKey(now) },
  };
  return (['Header', 'Footer'] as const).flatMap((name) => {
    const text = unescaped(textOf(first(sheet.root, 'headerFooter', kind + name)));
    if (!scaled.budget.spendOnCharacters(text.length)) return [];
    if (text.includes('&G')) scaled.warnings.add('headers');
    const sections = parseHeader(text, normal, values, sheet.workbook.styles.theme);
    return Object.entries(sections).flatMap(([section, runs]) => {
      const lines = layoutLines(runs, { width: Number.POSITIVE_INFINITY, metrics });
      const height = lines.reduce((sum, line) => sum + line.height, 0);
      const top = name === 'Header' ? page.header : page.height - page.footer - height;
      return stackedTextItems(lines, page.left, page.width - page.right, top, SECTIONS[section as Section]);
    });
  });
}
