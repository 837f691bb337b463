import { shortFontName } from '../../font-metrics';
import { attribute, elements, first, localName, textOf, type XmlElement } from '../../xml';
import { readCharacters } from '../characters';
import { choiceOf } from '../form-places';
import { TRANSPARENT } from '../markup';
import type { ContentItem, FieldCode, FloatingDrawing, WordDrawing } from './blocks';
import type { WordFont } from './properties';
import type { WordReader } from './reader';

const LAST_CODE_POINT = 0x10ffff;

type Document = Pick<WordReader, 'styles' | 'drawings' | 'warnings'>;

/** A complex field between its "begin" and its "end". */
interface OpenField {
  /** Null once "separate" has ended it. */
  instruction: string | null;
  /** Tick boxes and lists of form fields store no result: the "begin" has what they show. */
  begin: XmlElement;
  /** Whether text at this point is shown. It is in a stored result, except of PAGE and NUMPAGES, which are counted. */
  isShown: boolean;
  outer: OpenField | null;
}

/**
 * Reads what one paragraph shows. It counts no characters itself: every item takes the offset that
 * `readCharacters` gives its element, so the two agree whatever is left out here (hidden text, equations, the
 * stored results of page fields).
 */
class ContentReader {
  readonly content: ContentItem[] = [];
  readonly floats: FloatingDrawing[] = [];
  readonly #document: Document;
  readonly #base: WordFont;
  readonly #offsets = new Map<XmlElement, number>();
  #field: OpenField | null = null;

  constructor(document: Document, paragraph: XmlElement, base: WordFont) {
    this.#document = document;
    this.#base = base;
    for (const { node, start } of readCharacters(paragraph)) this.#offsets.set(node, start);
  }

  read(container: XmlElement | undefined): void {
    for (const node of elements(container)) {
      const kind = localName(node);
      const code = kind === 'fldSimple' ? this.#codeOf(attribute(node, 'instr') ?? '') : null;
      if (kind === 'r') this.#run(node, this.#document.styles.run(this.#base, first(node, 'rPr')));
      else if (kind === 'sdt') this.read(first(node, 'sdtContent'));
      else if (code) this.#pageField(code, this.#base);
      else if (TRANSPARENT.has(kind)) this.read(node);
      else if (kind === 'oMath' || kind === 'oMathPara') this.#document.warnings.add('math');
    }
  }

  #shows(font: WordFont): boolean {
    return !font.hidden && (this.#field?.isShown ?? true);
  }

  /** Fields are followed through hidden runs too: a hidden "end" must not swallow the rest of the paragraph. */
  #run(run: XmlElement | undefined, font: WordFont): void {
    if (font.isApproximate && !font.hidden) this.#document.warnings.add('effects');
    for (const node of elements(run)) {
      const kind = localName(node);
      if (kind === 'fldChar') this.#fieldCharacter(node, font);
      else if (kind === 'instrText') this.#instruct(textOf(node));
      else if (this.#shows(font)) this.#runChild(node, kind, font);
    }
  }

  #instruct(text: string): void {
    if (this.#field && this.#field.instruction !== null) this.#field.instruction += text;
  }

  #fieldCharacter(node: XmlElement, font: WordFont): void {
    const type = attribute(node, 'fldCharType');
    const field = this.#field;
    if (type === 'begin') this.#field = { instruction: '', begin: node, isShown: false, outer: field };
    if (!field || (type !== 'separate' && type !== 'end')) return;
    this.#field = field.outer;
    if (field.instruction !== null) {
      const code = this.#codeOf(field.instruction);
      if (code) this.#pageField(code, font);
      const choice = choiceOf(field.begin);
      if (choice && this.#shows(font)) this.#text(field.begin, choice, font);
      field.instruction = null;
      field.isShown = !code && choice === null && (field.outer?.isShown ?? true);
    }
    if (type === 'separate') this.#field = field;
  }

  #codeOf(instruction: string): FieldCode | null {
    const [word] = /\S+/.exec(instruction.toUpperCase()) ?? [];
    return word === 'PAGE' || word === 'NUMPAGES' ? word : null;
  }

  #pageField(code: FieldCode, font: WordFont): void {
    if (this.#shows(font)) this.content.push({ kind: 'field', code, font });
  }

  #runChild(node: XmlElement, kind: string, font: WordFont): void {
    const { drawings, warnings } = this.#document;
    switch (kind) {
      case 't':
        this.#text(node, textOf(node), font);
        break;
      case 'tab':
      case 'ptab':
        this.content.push({ kind: 'tab', font, offset: this.#offsets.get(node) ?? null });
        break;
      case 'br':
      case 'cr':
        this.#break(node, font);
        break;
      case 'noBreakHyphen':
        this.#text(node, '\u2011', font);
        break;
      case 'sym':
        this.#symbol(node, font);
        break;
      case 'drawing':
        this.#drawing(drawings.drawing(node), font);
        break;
      case 'pict':
      case 'object':
        this.#drawing(drawings.vml(node), font);
        break;
      case 'AlternateContent':
        this.#alternatives(node, font);
        break;
      case 'ruby':
        // The phonetic guide (`w:rt`) above the text is left out.
        this.read(first(node, 'rubyBase'));
        break;
      case 'footnoteReference':
      case 'endnoteReference':
        warnings.add('notes');
    }
  }

  #text(node: XmlElement, written: string, font: WordFont): void {
    if (written === '') return;
    const text = font.caps ? written.toUpperCase() : written;
    this.content.push({ kind: 'text', text, font, offset: this.#offsets.get(node) ?? null });
  }

  #break(node: XmlElement, font: WordFont): void {
    const type = attribute(node, 'type');
    if (type === 'page' || type === 'column') this.content.push({ kind: type });
    else this.#text(node, '\n', font);
  }

  #symbol(node: XmlElement, font: WordFont): void {
    const code = Number.parseInt(attribute(node, 'char') ?? '', 16);
    const name = shortFontName(attribute(node, 'font') ?? '');
    const isKnown = name && code > 0 && code <= LAST_CODE_POINT;
    if (isKnown) this.#text(node, String.fromCodePoint(code), { ...font, name, caps: false });
    else this.#text(node, '•', font);
  }

  #drawing(drawing: WordDrawing | FloatingDrawing | null, font: WordFont): void {
    if (!drawing) return;
    if ('position' in drawing) this.floats.push(drawing);
    else this.content.push({ kind: 'object', font, ...drawing });
  }

  /** The newer form of `mc:AlternateContent`, and the older one when that shows nothing. */
  #alternatives(node: XmlElement, font: WordFont): void {
    const shown = () => this.content.length + this.floats.length;
    const before = shown();
    this.#run(first(node, 'Choice'), font);
    if (shown() === before) this.#run(first(node, 'Fallback'), font);
  }
}

/** What a paragraph shows in its lines, and the drawings that float beside them. `base` is its font. */
export function readContent(
  document: Document,
  paragraph: XmlElement,
  base: WordFont,
): { content: ContentItem[]; floats: FloatingDrawing[] } {
  const reader = new ContentReader(document, paragraph, base);
  reader.read(paragraph);
  return { content: reader.content, floats: reader.floats };
}
