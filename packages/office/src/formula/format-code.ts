const SECTION = /(?:"[^"]*"|\\.|[^;])*/suy;
const HIDDEN = /"[^"]*"|\\.|[_*].|\[[^\]]*\]/gsu;
const UNSEEN_BY_DATES = /"[^"]*"|\\.|_.|\[(?![hms]+\])[^\]]*\]/gisu;
const LITERAL = /"(?<quoted>[^"]*)"|\\(?<escaped>.)|[_*].|\[\$(?<currency>[^\]-]*)[^\]]*\]|\[[^\]]*\]/gsu;

/** The sections for positive numbers, negative numbers and zero; a fourth one is for texts. */
export function splitSections(code: string): string[] {
  const sections: string[] = [];
  for (let position = 0; position <= code.length; position += 1) {
    SECTION.lastIndex = position;
    const section = SECTION.exec(code)?.[0] ?? '';
    sections.push(section);
    position += section.length;
  }
  return sections;
}

/** The code without what can never be a date or time letter. */
export function bare(code: string): string {
  return code.replace(UNSEEN_BY_DATES, '');
}

/** The section with its texts, gaps and brackets blanked out; every other character keeps its place. */
export function masked(section: string): string {
  return section.replace(HIDDEN, (hidden) => '\0'.repeat(hidden.length));
}

/** What a piece of a code writes as it stands. */
export function literal(piece: string): string {
  return piece.replace(LITERAL, (...match) => {
    const { quoted, escaped, currency } = match.at(-1) as Record<string, string | undefined>;
    return quoted ?? escaped ?? currency ?? '';
  });
}

const COLORS = ['black', 'white', 'red', 'green', 'blue', 'yellow', 'magenta', 'cyan'];
const QUOTED = /"[^"]*"|\\./gsu;
const COLOR = /\[(?:color ?(\d+)|([a-z]+))\]/i;

/** The colour that a section gives its text, as "[Red]" or "[Color 3]" do: its number from 1 on, 0 for none. */
export function colorNumber(section: string): number {
  const [, number, name = ''] = COLOR.exec(section.replace(QUOTED, '')) ?? [];
  return number ? Number(number) : COLORS.indexOf(name.toLowerCase()) + 1;
}

const DAY_CODES = /[dy]|mmm/i;

/** Whether a code for moments shows days, and not only hours. */
export function showsDay(code: string): boolean {
  return DAY_CODES.test(bare(code));
}

/** Whether a code for moments writes words of its own, as "Hà Nội, ngày "dd does. */
export function hasWords(code: string): boolean {
  return [...code.matchAll(LITERAL)].some(({ groups }) =>
    /\p{L}/u.test(groups?.quoted ?? groups?.escaped ?? ''),
  );
}
