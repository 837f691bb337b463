/**
 * Spells amounts of đồng in Vietnamese and English. Both writers first round the amount through
 * `wholeAmount`, then cut it into groups of three digits, spell each group with its scale and join
 * the results. The sign is left out until the end, where it is added only if something other than
 * zero remains. Vietnamese spells the count of billions by the same path as the rest, while
 * English has a scale for every group.
 */
const DIGITS = ['không', 'một', 'hai', 'ba', 'bốn', 'năm', 'sáu', 'bảy', 'tám', 'chín'];
const SCALES = ['', 'nghìn', 'triệu'];
const ONES = [
  ...['zero', 'one', 'two', 'three', 'four', 'five', 'six', 'seven', 'eight', 'nine'],
  ...['ten', 'eleven', 'twelve', 'thirteen', 'fourteen', 'fifteen', 'sixteen', 'seventeen', 'eighteen'],
  'nineteen',
];
const TENS = ['', 'ten', 'twenty', 'thirty', 'forty', 'fifty', 'sixty', 'seventy', 'eighty', 'ninety'];
/**
 * Five scales suffice: amounts below 1e15 have at most five groups.
 */
const ENGLISH_SCALES = ['', 'thousand', 'million', 'billion', 'trillion'];
const BILLION = 1e9;
/** The first amount that gets no words. */
const MAX_AMOUNT = 1e15;

function capitalized(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1);
}

/** The amount without its sign in whole đồng, or null when it has no words. */
function wholeAmount(amount: number): number | null {
  const value = Math.round(Math.abs(amount));
  // NaN and Infinity fail this comparison too, and so become null.
  return value < MAX_AMOUNT ? value : null;
}

/** The groups of three digits, the lowest first. */
function groupsOf(value: number): number[] {
  const groups: number[] = [];
  // Zero gives no groups at all, which is why both writers fall back to their word for zero.
  for (let rest = value; rest > 0; rest = Math.floor(rest / 1000)) groups.push(rest % 1000);
  return groups;
}

/** `isFull` names the hundreds even when there are none, as after a higher group. */
function threeDigits(value: number, isFull: boolean): string {
  const hundreds = Math.floor(value / 100);
  const tens = Math.floor(value / 10) % 10;
  const ones = value % 10;
  const words: string[] = [];
  if (hundreds > 0 || isFull) words.push(DIGITS[hundreds]!, 'trăm');

  // "lẻ" stands for missing tens only after named hundreds: 105 is "một trăm lẻ năm", a bare 5
  // just "năm".
  if (tens > 1) words.push(DIGITS[tens]!, 'mươi');
  else if (tens === 1) words.push('mười');
  else if (ones > 0 && words.length > 0) words.push('lẻ');

  // One and five change their sound behind tens: 21 ends in "mốt" but 11 in "một", and 15 ends in
  // "lăm".
  if (ones === 1 && tens > 1) words.push('mốt');
  else if (ones === 5 && tens > 0) words.push('lăm');
  else if (ones > 0) words.push(DIGITS[ones]!);
  return words.join(' ');
}

function belowBillion(value: number, isFull: boolean): string[] {
  const parts: string[] = [];
  for (const [index, group] of [...groupsOf(value).entries()].reverse()) {
    // The highest group is spelled short, the ones after it in full: 1005 gives "một nghìn",
    // "không trăm lẻ năm". The empty scale of the lowest group leaves a space to trim.
    if (group > 0) parts.push(`${threeDigits(group, isFull || parts.length > 0)} ${SCALES[index]}`.trimEnd());
  }
  return parts;
}

export function vietnameseAmount(amount: number): string | null {
  const value = wholeAmount(amount);
  if (value === null) return null;
  const billions = Math.floor(value / BILLION);
  const parts = belowBillion(value % BILLION, billions > 0);
  // At most 999 999 billions can stand here, so two groups do: 12 014 becomes "mười hai nghìn,
  // không trăm mười bốn" before "tỷ".
  if (billions > 0) parts.unshift(`${belowBillion(billions, false).join(', ')} tỷ`);
  const words = parts.join(', ') || DIGITS[0]!;
  // -0.0000001 rounds to zero and must not be called minus zero.
  return `${amount < 0 && value > 0 ? `Âm ${words}` : capitalized(words)} đồng chẵn.`;
}

function englishThree(value: number): string {
  const words: string[] = [];
  if (value >= 100) words.push(ONES[Math.floor(value / 100)]!, 'hundred');
  const rest = value % 100;
  if (rest > 0 && words.length > 0) words.push('and');
  if (rest >= 20) words.push(TENS[Math.floor(rest / 10)]!);
  // Up to nineteen a number has its own word; from twenty on only the last digit is left: 45 gives
  // "forty", then "five".
  const ones = rest < 20 ? rest : rest % 10;
  if (ones > 0) words.push(ONES[ones]!);
  return words.join(' ');
}

export function englishAmount(amount: number): string | null {
  const value = wholeAmount(amount);
  if (value === null) return null;
  const parts: string[] = [];
  for (const [index, group] of groupsOf(value).entries()) {
    // Groups come lowest first, so each goes in front of those before it.
    if (group > 0) parts.unshift(`${englishThree(group)} ${ENGLISH_SCALES[index]}`.trimEnd());
  }
  const words = parts.join(' ') || ONES[0]!;
  return `${amount < 0 && value > 0 ? `Minus ${words}` : capitalized(words)} dong`;
}
