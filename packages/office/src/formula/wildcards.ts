const PARTS = /~([*?~])|./gsu;
const SYNTAX = /[\\^$.*+?()[\]{}|/]/;

const HAS_WILDCARD = /[*?~]/;

/** Finds a pattern in a text: the place of the leftmost match, -1 when there is none. */
type Matcher = (text: string) => number;

/** The expressions of what stands between the stars of a pattern. */
function piecesOf(pattern: string): string[] {
  const pieces = [''];
  for (const [part, escaped] of pattern.matchAll(PARTS)) {
    if (part === '*') pieces.push('');
    else if (part === '?') pieces[pieces.length - 1] += '.';
    else pieces[pieces.length - 1] += (escaped ?? part).replace(SYNTAX, '\\$&');
  }
  return pieces;
}

/** No expression can ignore letter case that has some thousand letters more. Both sides are in lower case then. */
const LONG = 1000;

/**
 * Compiles a pattern in which "*" stands for any characters, "?" for one, and "~" makes either stand for itself.
 * Each piece between two stars is looked for after the one before, so that no pattern can make the search long.
 */
export function wildcard(pattern: string, isWhole = true): Matcher {
  const lower = pattern.toLowerCase();
  // Lower case never makes a text shorter, so most texts are told apart by their length alone.
  if (isWhole && !HAS_WILDCARD.test(pattern))
    return (text) => (text.length <= lower.length && text.toLowerCase() === lower ? 0 : -1);
  const isLong = pattern.length > LONG;
  const pieces = piecesOf(isLong ? lower : pattern);
  const last = pieces.length - 1;
  const expressions = pieces.map((piece, index) => {
    const start = isWhole && index === 0 ? '^' : '';
    const end = isWhole && index === last ? '$' : '';
    return new RegExp(`${start}(?:${piece})${end}`, isLong ? 'gsu' : 'gisu');
  });
  return (text) => {
    const searched = isLong ? text.toLowerCase() : text;
    let place = -1;
    let end = 0;
    for (const expression of expressions) {
      expression.lastIndex = end;
      const match = expression.exec(searched);
      if (!match) return -1;
      if (place < 0) place = match.index;
      end = expression.lastIndex;
    }
    return place;
  };
}
