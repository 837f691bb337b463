/*
 * Turns the bytes of a presentation into pages of drawn items. The main part lists the slides;
 * each one shown goes to a `SlideRenderer` together with a `Deck` of things they share, such as
 * the budget, the images and the cache of parts. When fonts turn out to be missing, the whole deck
 * is rendered a second time with substitutes.
 */
import { OfficeArchive } from '../archive';
import { pointsAt } from '../drawingml/markup';
import { type FontMetrics, PLAIN_TYPEFACE } from '../font-metrics';
import { PageBudget } from '../page-budget';
import { ImageTable, Warnings } from '../page-items';
import type { RenderedPage, RenderedPages } from '../page-model';
import { attribute, elements, first, invalidFile, isNamed, type XmlElement } from '../xml';
import { Placeholders } from './placeholders';
import { type Deck, type DeckPart, SlideRenderer } from './slide';

const MAX_SLIDES = 300;
/** Presentations are full of pictures, and so larger than the files that become templates. */
const LIMITS = Object.freeze({ maxBytes: 60 * 1024 * 1024, maxUnpacked: 250 * 1024 * 1024 });
/**
 * In points, like the sizes that `pointsAt` reads.
 */
const DEFAULT_SIZE = Object.freeze({ cx: 960, cy: 540 });

function readPart(archive: OfficeArchive, name: string | undefined): DeckPart {
  const root = name === undefined ? undefined : archive.xml(name);
  const relationships = name === undefined ? new Map() : archive.relationships(name);
  // Targets of one type keep the order of the relationships, which matters to callers that take
  // the first or the nth.
  const byType = new Map<string, string[]>();
  for (const { type, target } of relationships.values()) {
    if (!byType.has(type)) byType.set(type, []);
    byType.get(type)!.push(target);
  }
  return {
    root,
    relationships,
    related: (type) => byType.get(type) ?? [],
    placeholders: new Placeholders(root),
  };
}

/** Reads each part once: hundreds of slides share a few layouts. */
function partReader(archive: OfficeArchive): Deck['part'] {
  // An undefined name is a key as well: a broken chain of relationships ends in one shared part
  // without a root.
  const parts = new Map<string | undefined, DeckPart>();
  return (name) => {
    if (!parts.has(name)) parts.set(name, readPart(archive, name));
    return parts.get(name)!;
  };
}

/** A `p:sldId` has two ids; the one behind a prefix is its relationship's. */
function relationshipId({ attributes }: XmlElement): string {
  const name = Object.keys(attributes).find((key) => key.endsWith(':id'));
  return attributes['r:id'] ?? attributes[name ?? ''] ?? '';
}

function renderSlides(
  archive: OfficeArchive,
  metrics: FontMetrics,
  substitutes: Deck['substitutes'],
): RenderedPages {
  const part = partReader(archive);
  const { root, relationships } = part(part('').related('officeDocument')[0] ?? 'ppt/presentation.xml');
  if (!root || !isNamed(root, 'presentation')) throw invalidFile();
  // A side that is missing, zero or negative takes the default, each side by itself.
  const side = (name: 'cx' | 'cy') =>
    Math.max(pointsAt(first(root, 'sldSz'), name) ?? 0, 0) || DEFAULT_SIZE[name];
  const size = { width: side('cx'), height: side('cy') };
  // Made anew for each pass, so the second starts with a full budget and repeats no warnings of
  // the first.
  const warnings = new Warnings();
  const images = new ImageTable(warnings);
  const budget = new PageBudget(warnings);
  const deck: Deck = { archive, metrics, root, ...size, substitutes, warnings, images, budget, part };

  const pages: RenderedPage[] = [];
  for (const [index, entry] of elements(first(root, 'sldIdLst'), 'sldId').entries()) {
    if (pages.length >= MAX_SLIDES) warnings.add('tooManyPages');
    if (pages.length >= MAX_SLIDES || budget.isSpent) break;
    const slide = part(relationships.get(relationshipId(entry))?.target);
    // A skipped slide still uses up its index, so the slides after it keep their numbers.
    if (!slide.root || attribute(slide.root, 'show') === '0') continue;
    pages.push({ ...size, items: new SlideRenderer(deck, slide, index + 1).render() });
  }
  // The missing fonts are copied here, so a later pass with the same metrics cannot change this
  // list.
  return {
    pages,
    images: images.images,
    targets: [],
    warnings: warnings.list(),
    missingFonts: [...metrics.missing],
  };
}

/** A page for every slide that is shown. */
export function renderPowerPoint(bytes: Uint8Array, { metrics }: { metrics: FontMetrics }): RenderedPages {
  const archive = OfficeArchive.open(bytes, LIMITS);
  const rendered = renderSlides(archive, metrics, new Map());
  const { missingFonts } = rendered;
  if (missingFonts.length === 0) return rendered;
  // Missing fonts are known only after measuring. The usual stand-in has serifs, which few slides do.
  const substitutes = new Map(missingFonts.map((name) => [name.toLowerCase(), PLAIN_TYPEFACE]));
  // The list of the first pass wins: it names the fonts that the deck asks for, even if a
  // substitute is missing too.
  return { ...renderSlides(archive, metrics, substitutes), missingFonts };
}
