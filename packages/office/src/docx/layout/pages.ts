import type { FontMetrics } from '../../font-metrics';
import { PageBudget } from '../../page-budget';
import { Warnings } from '../../page-items';
import { first } from '../../xml';
import { listParagraphs, listTables } from '../characters';
import { openDocument } from '../document';
import type { HeaderKind, HeaderParts, WordBlock, WordSection } from '../reading/blocks';
import { formatNumber } from '../reading/numbering';
import { WordReader } from '../reading/reader';
import { type DocumentSection, splitSections } from '../reading/sections';
import { container, textWidthOf } from './floats';
import { type BodyPage, flowSections } from './flow';
import type { LayoutFragment } from './fragment';
import { Layout, WORD_WORK } from './layout';
import type { BoxRule } from './lines';

/** For the headers and footers of all pages: a table of some forty cells on each. */
const MARGIN_WORK = WORD_WORK / 5;

/** Header and footer are each laid from their own top-left corner, which stands at the page's left margin. */
export interface LayoutPage extends BodyPage {
  header: LayoutFragment;
  footer: LayoutFragment;
  /** From the top of the page. */
  footerTop: number;
}

interface WordLayout {
  pages: LayoutPage[];
  /** With their own margins, not those that headers and footers leave. */
  sections: DocumentSection[];
  reader: WordReader;
  margins: Margins;
  warnings: Warnings;
}

/** The headers and footers of a document. Each part is read once: reading it again would count its lists again. */
class Margins {
  readonly #reader: WordReader;
  readonly #blocks = new Map<string, WordBlock[]>();

  constructor(reader: WordReader) {
    this.#reader = reader;
  }

  blocks(partName: string | undefined): WordBlock[] {
    if (partName === undefined) return [];
    const blocks = this.#blocks.get(partName) ?? this.#reader.other(partName);
    this.#blocks.set(partName, blocks);
    return blocks;
  }

  kind(section: WordSection, isFirstOfSection: boolean, pageNumber: number): HeaderKind {
    if (section.hasTitlePage && isFirstOfSection) return 'first';
    return this.#reader.hasEvenHeaders && pageNumber % 2 === 0 ? 'even' : 'default';
  }
}

/** Every section has records of its own for these, so they tell a page that a new section has begun. */
const sameHeaders = (one: WordSection, other: WordSection) =>
  one.headers === other.headers && one.footers === other.footers;

/** A title page without a header of its own has none; an even page has the default one. */
const partOf = (parts: HeaderParts, kind: HeaderKind) =>
  kind === 'first' ? parts.first : (parts[kind] ?? parts.default);

/** Puts the sections of one document on pages and gives every page its header and footer. */
class Paginator {
  readonly #layout: Layout;
  readonly #margins: Margins;
  /** What the fields PAGE and NUMPAGES show, and whether anything has shown the latter. */
  readonly #fields = { page: '1', pages: 1, isCounted: false };

  constructor(reader: WordReader, margins: Margins, metrics: FontMetrics, sharesBox?: BoxRule) {
    const { warnings, defaultTab, compatibilityMode } = reader;
    this.#margins = margins;
    this.#layout = new Layout({
      metrics,
      warnings,
      defaultTab,
      compatibilityMode,
      sharesBox,
      fieldText: (code) => {
        this.#fields.isCounted ||= code === 'NUMPAGES';
        return code === 'PAGE' ? this.#fields.page : String(this.#fields.pages);
      },
    });
  }

  run(sections: readonly DocumentSection[]): LayoutPage[] {
    let { pages, isTruncated } = this.#pass(sections);
    // The first pass showed "1" for the number of pages, and the true number may break lines differently.
    const isWorthAnother = this.#fields.isCounted && pages.length > 1 && !this.#layout.budget.isSpent;
    if (isWorthAnother) ({ pages, isTruncated } = this.#pass(sections));
    this.#layout.budget = new PageBudget(this.#layout.warnings, MARGIN_WORK);
    let number = 0;
    const finished = pages.map((page, index) => {
      const before = pages[index - 1];
      const isFirstOfSection = !before || !sameHeaders(page.section, before.section);
      // Word copies the restart into every section that it splits off on the same page.
      const mayRestart = !before || (isFirstOfSection && page.section.type !== 'continuous');
      number = (mayRestart ? page.section.firstNumber : undefined) ?? number + 1;
      return this.#finish(page, number, isFirstOfSection);
    });
    if (isTruncated) this.#layout.warnings.add('truncated');
    return finished;
  }

  #pass(sections: readonly DocumentSection[]) {
    this.#layout.budget = new PageBudget(this.#layout.warnings, WORD_WORK);
    const flow = flowSections(this.#layout, sections, (section) => this.#withMargins(section));
    this.#fields.pages = flow.pages.length;
    return flow;
  }

  /** `top` is the distance from the top of the page, from which floating objects find their place. */
  #measure(partName: string | undefined, section: WordSection, top: number): LayoutFragment {
    return this.#layout.stack(
      this.#margins.blocks(partName),
      textWidthOf(section),
      container(section, 0, top),
    );
  }

  /** A default header or footer that is taller than its margin pushes the body away. */
  #withMargins(section: WordSection): WordSection {
    const { headers, footers, headerDistance, footerDistance, top, bottom } = section;
    const header = this.#measure(headers.default, section, headerDistance).height;
    const footer = this.#measure(footers.default, section, 0).height;
    return {
      ...section,
      top: header > 0 ? Math.max(top, headerDistance + header) : top,
      bottom: footer > 0 ? Math.max(bottom, footerDistance + footer) : bottom,
    };
  }

  #finish(page: BodyPage, number: number, isFirstOfSection: boolean): LayoutPage {
    const { section } = page;
    const kind = this.#margins.kind(section, isFirstOfSection, number);
    const footerPart = partOf(section.footers, kind);
    this.#fields.page = formatNumber(number, section.numberFormat);
    const header = this.#measure(partOf(section.headers, kind), section, section.headerDistance);
    // Where the footer begins is known only from its height, and objects anchored to the page need to know it.
    const footerTop = section.height - section.footerDistance - this.#measure(footerPart, section, 0).height;
    const footer = this.#measure(footerPart, section, footerTop);
    const { borders, ...others } = section;
    const isFramed = borders?.display !== (isFirstOfSection ? 'notFirstPage' : 'firstPage');
    return { ...page, section: isFramed ? section : others, header, footer, footerTop };
  }
}

/** Lays a .docx file out on pages. */
export function layoutWord(
  bytes: Uint8Array,
  { metrics, sharesBox }: { metrics: FontMetrics; sharesBox?: BoxRule },
): WordLayout {
  const warnings = new Warnings();
  const { archive, partName, body } = openDocument(bytes);
  const reader = new WordReader(archive, partName, warnings);
  reader.numberParagraphs(listParagraphs(body));
  reader.numberTables(listTables(body));
  const sections = splitSections(reader.blocks(body), reader.section(first(body, 'sectPr')));
  const margins = new Margins(reader);
  const pages = new Paginator(reader, margins, metrics, sharesBox).run(sections);
  if ([...metrics.missing].some(Boolean)) warnings.add('missingFonts');
  return { pages, sections, reader, margins, warnings };
}
