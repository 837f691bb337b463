import type { FontMetrics } from '../font-metrics';
import type { TextRun } from '../text-layout';

/** Symbol fonts keep their signs at private codes, where no other font has anything. */
const PRIVATE_CODE = /[\uf020-\uf0ff]/g;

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

/** The sign that a character shows in a font: that of its low byte in a symbol font, and else itself. */
export function signOf(character: string, font: string): string {
  const code = character.charCodeAt(0);
  const isOfSymbolFont = code <= 0xff || (code >= 0xf020 && code <= 0xf0ff);
  return (isOfSymbolFont && SYMBOLS.get(font.toLowerCase())?.[code & 0xff]) || character;
}

/** Where its symbol font is not installed, a text shows the same signs from Unicode in place of nothing. */
export function withReadableSymbols(run: TextRun, metrics: FontMetrics): TextRun {
  const { name } = run.font;
  if (!isSymbolFont(name)) return run;
  // A font is known to be missing once it was measured.
  metrics.line(run.font);
  if (!metrics.missing.has(name)) return run;
  return {
    ...run,
    text: run.text.replace(PRIVATE_CODE, (character) => signOf(character, name)),
  };
}
