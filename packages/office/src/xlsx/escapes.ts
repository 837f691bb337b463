const ESCAPE = /_x([\dA-F]{4})_/gi;
const LOOKS_ESCAPED = /_(?=x[\dA-F]{4}_)/gi;
const ESCAPED_UNDERSCORE = '_x005F_';

/** A text of the file, in which characters that XML cannot hold are written as "_x000D_". */
export function unescaped(text: string): string {
  if (!text.includes('_x')) return text;
  return text.replace(ESCAPE, (_, code: string) => String.fromCharCode(Number.parseInt(code, 16)));
}

/** The text as the file holds it: where it only looks like such a character, its first "_" is written so. */
export function escaped(text: string): string {
  return text.includes('_x') ? text.replace(LOOKS_ESCAPED, ESCAPED_UNDERSCORE) : text;
}
