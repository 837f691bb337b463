import { attribute, elements, first, localName, sibling, textOf, type XmlElement } from '../xml';

/* Fields that show a day, such as the date line of a letter form. Word writes another one each time it opens the letter. */

const DATE_FIELD = /^\s*(?:DATE|TIME|CREATEDATE|SAVEDATE)\b/i;
const PICTURE = /\\@\s*(?:"([^"]*)"|(\S+))/;
const FORMULA = /^\s*=/;
/** What a field without a picture shows on a Vietnamese computer. */
const DEFAULT_PICTURE = 'dd/MM/yyyy';
/** The codes of a picture, in which "M" is a month and "m" a minute, and its quoted words. */
const PICTURE_CODES = /'([^']*)'|am\/pm|AM\/PM|[dD]{1,4}|M{1,4}|yyyy|YYYY|yy|YY|[hH]{1,2}|m{1,2}|s{1,2}/g;
const NOON = 12;

function writtenDate(instruction: string, date: Date, isEnglish: boolean): string {
  const [, quoted, bare = DEFAULT_PICTURE] = PICTURE.exec(instruction) ?? [];
  const named = (options: Intl.DateTimeFormatOptions) =>
    new Intl.DateTimeFormat(isEnglish ? 'en' : 'vi', options).format(date);
  const isMorning = date.getHours() < NOON;
  const pieces: Readonly<Record<string, string | number>> = {
    dddd: named({ weekday: 'long' }),
    ddd: named({ weekday: 'short' }),
    d: date.getDate(),
    MMMM: named({ month: 'long' }),
    MMM: named({ month: 'short' }),
    M: date.getMonth() + 1,
    yyyy: date.getFullYear(),
    yy: String(date.getFullYear()).slice(-2),
    H: date.getHours(),
    h: date.getHours() % NOON || NOON,
    m: date.getMinutes(),
    s: date.getSeconds(),
    a: isEnglish ? (isMorning ? 'AM' : 'PM') : isMorning ? 'SA' : 'CH',
  };
  return (quoted ?? bare).replace(PICTURE_CODES, (written: string, words?: string) => {
    const code = written.replace(/^(?:D+|Y+|AM)/, (upper) => upper.toLowerCase());
    return (
      words ??
      String(pieces[code] ?? pieces[code.charAt(0)]).padStart(code.startsWith('a') ? 0 : code.length, '0')
    );
  });
}

interface Piece {
  node: XmlElement;
  /** The run. */
  parent: XmlElement;
}

interface OpenField {
  instruction: string;
  /** What makes it a field: its characters (`w:fldChar`) and its instruction. */
  marks: Piece[];
  /** The texts that it shows; null until they begin. */
  result: Piece[] | null;
}

function replace({ node, parent }: Piece, nodes: XmlElement[]): void {
  parent.children.splice(parent.children.indexOf(node), 1, ...nodes);
}

/** Whether the field was one for dates, which is text now. */
function settle({ instruction, marks, result }: OpenField, date: Date): boolean {
  const [shown, ...rest] = result ?? [];
  if (!shown || !DATE_FIELD.test(instruction)) return false;
  const isEnglish = /^en/i.test(attribute(first(shown.parent, 'rPr', 'lang'), 'val') ?? '');
  const text = writtenDate(instruction, date, isEnglish);
  replace(shown, [sibling(shown.node, 't', { 'xml:space': 'preserve' }, [text])]);
  for (const piece of [...rest, ...marks]) replace(piece, []);
  return true;
}

/**
 * Turns the date fields of a paragraph into text that shows `date`. Answers whether it also has a formula, which Word works
 * out anew only when somebody asks it to.
 */
export function writeDateFields(paragraph: XmlElement, date: Date): boolean {
  const open: OpenField[] = [];
  let hasFormula = false;

  function close(): OpenField {
    const field = open.pop()!;
    hasFormula ||= FORMULA.test(field.instruction);
    return field;
  }

  function readCharacter(piece: Piece): void {
    const type = attribute(piece.node, 'fldCharType');
    if (type === 'begin') open.push({ instruction: '', marks: [], result: null });
    const field = open.at(-1);
    field?.marks.push(piece);
    if (field && type === 'separate') field.result = [];
    if (!field || type !== 'end') return;
    close();
    // Inside the instruction of another field it is no text.
    if (open.every(({ result }) => result)) settle(field, date);
  }

  function readSimple(piece: Piece): void {
    open.push({ instruction: attribute(piece.node, 'instr') ?? '', marks: [], result: [] });
    read(piece.node);
    if (settle(close(), date)) replace(piece, elements(piece.node));
  }

  function read(parent: XmlElement): void {
    for (const node of elements(parent)) {
      const kind = localName(node);
      const field = open.at(-1);
      if (kind === 'fldChar') readCharacter({ node, parent });
      else if (kind === 'fldSimple') readSimple({ node, parent });
      else if (kind === 't') field?.result?.push({ node, parent });
      else if (kind !== 'instrText') read(node);
      else if (field) {
        field.instruction += textOf(node);
        field.marks.push({ node, parent });
      }
    }
  }

  read(paragraph);
  return hasFormula;
}
