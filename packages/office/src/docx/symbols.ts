import type { FontMetrics } from '../font-metrics';
import type { TextRun } from '../text-layout';

/** Symbol fonts keep their signs at private codes, where no other font has anything. */
export const PRIVATE_CODES = /[\uf020-\uf0ff]/g;
/** A letter in a symbol font shows the same sign as its private code. */
const SYMBOL_CODES = /[!-\u00ff\uf020-\uf0ff]/g;

/** The bullets, ticks and boxes of lists and forms, by font and by the low byte of their code. */
// biome-ignore format: a font to a few lines
const SYMBOLS = new Map<string, Readonly<Record<number, string>>>([
  ['symbol', { 42: '*', 43: '+', 45: '−', 168: '♦', 174: '→', 180: '×', 183: '•', 222: '⇒' }],
  ['wingdings', {
    40: '☎', 42: '✉', 108: '●', 110: '■', 111: '□', 113: '❑', 114: '❒', 118: '❖', 161: '○', 167: '▪',
    168: '☐', 216: '➢', 224: '→', 251: '✗', 252: '✓', 253: '☒', 254: '☑',
  }],
  ['wingdings 2', { 80: '✓', 82: '☑', 84: '☒', 163: '☐' }],
]);

export const isSymbolFont = (font: string) => /^(?:symbol$|webdings|wingdings)/i.test(font);

/** A text as it looks in a font. Private codes that have lost their font, as LibreOffice writes them, are those of Wingdings. */
export function signsOf(text: string, font: string): string {
  const [codes, name] = isSymbolFont(font)
    ? [SYMBOL_CODES, font.toLowerCase()]
    : [PRIVATE_CODES, 'wingdings'];
  const signs = SYMBOLS.get(name);
  return text.replace(codes, (code) => signs?.[code.charCodeAt(0) & 0xff] ?? code);
}

/** Where its symbol font is not installed, a text shows the same signs from Unicode in place of nothing. */
export function withReadableSymbols(run: TextRun, metrics: FontMetrics): TextRun {
  const { name } = run.font;
  if (!isSymbolFont(name)) return run;
  // A font is known to be missing once it was measured.
  metrics.line(run.font);
  return metrics.missing.has(name) ? { ...run, text: signsOf(run.text, name) } : run;
}
