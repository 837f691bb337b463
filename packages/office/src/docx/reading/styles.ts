import { attribute, elements, first, isYes, type XmlElement } from '../../xml';
import {
  DEFAULT_FONT,
  mergeParagraphs,
  type ParagraphFormat,
  type RunFormat,
  readParagraphProperties,
  readRunProperties,
  type WordFont,
  type WordTheme,
} from './properties';
import { MAX_NAME, type Node, valOf } from './values';

/** A style with all that it inherits. */
interface ResolvedStyle {
  run: RunFormat;
  paragraph: ParagraphFormat;
  /** The style's element, then its base, then that one's base. */
  bases: XmlElement[];
}

interface ResolvedParagraph {
  styleId: string | undefined;
  run: WordFont;
  paragraph: ParagraphFormat;
}

const NO_STYLE: ResolvedStyle = { run: {}, paragraph: {}, bases: [] };
/** Also ends a chain of `w:basedOn` that runs in a circle. */
const MAX_BASES = 20;

/** Resolves formatting through its layers: document defaults, table style, paragraph style, character style, own. */
export class WordStyles {
  readonly theme: WordTheme;
  readonly defaultParagraph: string | undefined;
  readonly defaultTable: string | undefined;
  readonly #runDefaults: WordFont;
  readonly #paragraphDefaults: ParagraphFormat;
  readonly #nodes = new Map<string, XmlElement>();
  readonly #cache = new Map<string, ResolvedStyle>();
  /** By table style and paragraph style. Plain runs of one style thus share one font, which is measured once. */
  readonly #inherited = new Map<string, ResolvedParagraph>();
  /** Word cuts a sentence into many runs that look alike. With one font between them they are drawn as one. */
  readonly #fonts = new Map<string, WordFont>();

  constructor(root: Node, theme: WordTheme) {
    const defaults = first(root, 'docDefaults');
    this.theme = theme;
    this.#runDefaults = {
      ...DEFAULT_FONT,
      ...readRunProperties(first(defaults, 'rPrDefault', 'rPr'), theme),
    };
    this.#paragraphDefaults = readParagraphProperties(first(defaults, 'pPrDefault', 'pPr'));
    for (const node of elements(root, 'style')) {
      const id = attribute(node, 'styleId')?.slice(0, MAX_NAME);
      if (id === undefined) continue;
      this.#nodes.set(id, node);
      if (!isYes(attribute(node, 'default'))) continue;
      const type = attribute(node, 'type');
      if (type === 'paragraph') this.defaultParagraph = id;
      if (type === 'table') this.defaultTable = id;
    }
  }

  style(id: string | undefined, depth = 0): ResolvedStyle {
    if (id === undefined) return NO_STYLE;
    const cached = this.#cache.get(id);
    if (cached) return cached;
    const node = this.#nodes.get(id);
    if (!node) return NO_STYLE;
    const parent = depth < MAX_BASES ? this.style(valOf(node, 'basedOn'), depth + 1) : NO_STYLE;
    const style = {
      run: { ...parent.run, ...readRunProperties(first(node, 'rPr'), this.theme) },
      paragraph: mergeParagraphs(parent.paragraph, readParagraphProperties(first(node, 'pPr'))),
      bases: [node, ...parent.bases.slice(0, MAX_BASES)],
    };
    this.#cache.set(id, style);
    return style;
  }

  /** `properties` is the paragraph's `w:pPr`, `tableStyle` the style of the table that it stands in. */
  paragraph(properties: Node, tableStyle?: string): ResolvedParagraph {
    const inherited = this.#inherit(valOf(properties, 'pStyle') ?? this.defaultParagraph, tableStyle);
    return {
      ...inherited,
      paragraph: mergeParagraphs(inherited.paragraph, readParagraphProperties(properties)),
    };
  }

  /** The font of a run whose `w:rPr` is `properties`, in a paragraph whose font is `base`. */
  run(base: WordFont, properties: Node): WordFont {
    if (!properties) return base;
    const style = this.style(valOf(properties, 'rStyle'));
    const font = { ...base, ...style.run, ...readRunProperties(properties, this.theme) };
    const key = JSON.stringify(font);
    if (!this.#fonts.has(key)) this.#fonts.set(key, font);
    return this.#fonts.get(key)!;
  }

  #inherit(styleId: string | undefined, tableStyle: string | undefined): ResolvedParagraph {
    const key = JSON.stringify([styleId, tableStyle]);
    let inherited = this.#inherited.get(key);
    if (!inherited) {
      const table = this.style(tableStyle);
      const own = this.style(styleId);
      inherited = {
        styleId,
        run: { ...this.#runDefaults, ...table.run, ...own.run },
        paragraph: mergeParagraphs({ ...this.#paragraphDefaults, ...table.paragraph }, own.paragraph),
      };
      this.#inherited.set(key, inherited);
    }
    return inherited;
  }
}
