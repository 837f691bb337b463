import { parseCell } from '@qor/core/cells';
import { blanksIn } from '@qor/core/placement';
import type { TemplateField } from '@qor/core/template-fields';
import type { FillTarget, PageRect, RenderedPages } from '@qor/office/page-model';
import type { GridCell, SheetGrid } from '@qor/office/xlsx/sheet-grid';
import { type MouseEvent, memo, useMemo } from 'react';
import type { TemplatePreview } from '../../../shared/records/templates';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { PageColumn } from '../../ui/pages/page-viewer';
import { type PlaceMarks, withSpareCells } from '../sheet/grid';
import { mergedCellRef } from '../sheet/selection';
import { SheetGridView } from '../sheet/sheet-grid-view';
import { cellShownAt, EARLIER_VALUE, meantCell } from './pressed-cell';
import {
  captionedPlaces,
  guessFieldFromCell,
  guessFieldFromText,
  isFilledByParagraph,
  isOfDateLine,
  type PlacedProposal,
  unboundBlanks,
} from './proposals';

const texts = uiTexts.template;

const MIN_BLANKS_TO_OFFER = 2;

export interface PlacePickerProps {
  view: TemplatePreview;
  fields: readonly TemplateField[];
  activeId: string | undefined;
  onPick(proposal: PlacedProposal): void;
  onPickAll(proposals: PlacedProposal[]): void;
}

/** The template's file, in which a click marks a place for a field. */
export function PlacePicker({ view, fields, activeId, onPick, onPickAll }: PlacePickerProps) {
  const marks = useMemo<PlaceMarks>(() => {
    const placed = fields.filter(({ sheet, cell }) => sheet === view.name && cell !== '');
    // Several marks in double braces may share a place: it is the open field that shows.
    const ordered = [...placed, ...placed.filter(({ id }) => id === activeId)];
    return new Map(ordered.map(({ id, cell, label }) => [cell, { label, isActive: id === activeId }]));
  }, [fields, view.name, activeId]);

  if (view.kind === 'grid') return <CellPicker view={view} marks={marks} onPick={onPick} />;
  const { targets } = view;
  function standing(target: FillTarget): FillTarget {
    if (!isFilledByParagraph(target, targets, fields)) return target;
    const [paragraph] = target.address.split('.');
    return targets.find(({ address }) => address === paragraph)!;
  }
  const propose = (target: FillTarget) => ({
    sheet: view.name,
    cell: target.address,
    ...guessFieldFromText(target),
  });
  return (
    <>
      <BlankPlacesBanner
        blanks={unboundBlanks(targets, fields)}
        onAdd={(blanks) => onPickAll(blanks.map(propose))}
      />
      <PlacesPreview
        rendered={view}
        marks={marks}
        onPick={(target, known) => onPick({ ...propose(standing(target)), ...known })}
      />
    </>
  );
}

/** Of several captions the one at which a point is, or the last one before it. `starts` are their first letters. */
function captionAt(starts: readonly DOMRect[], x: number, y: number): number {
  const found = starts.findLastIndex(({ top, bottom, left }) => bottom < y || (top <= y && left <= x));
  return Math.max(0, found);
}

function captionUnder(cell: GridCell, { target, clientX, clientY }: MouseEvent) {
  const places = captionedPlaces(cell.text);
  const table = (target as Element).closest('table');
  const element = places.length > 0 && table?.querySelector(`[data-cell="${cell.ref}"]`);
  if (!element || element.textContent !== cell.text) return undefined;
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  const starts: DOMRect[] = [];
  for (let offset = 0; texts.nextNode(); ) {
    const { length } = texts.currentNode as Text;
    for (const { start } of places.slice(starts.length)) {
      if (start >= offset + length) break;
      const letter = document.createRange();
      letter.setStart(texts.currentNode, start - offset);
      letter.setEnd(texts.currentNode, start - offset + 1);
      starts.push(letter.getBoundingClientRect());
    }
    offset += length;
  }
  const { start, ...place } = places[captionAt(starts, clientX, clientY)]!;
  return place;
}

/**
 * The same in a paragraph, whose page has a scale of its own. Its blanks are places themselves: null behind a later caption,
 * which a field on the paragraph doesn't fill.
 */
function captionOnPage(
  { text, captions = [] }: FillTarget,
  pressed: SVGGraphicsElement,
  { clientX, clientY }: MouseEvent,
) {
  const places = captionedPlaces(text).filter(({ start }) => captions.some((shown) => shown.start === start));
  if (places.length === 0) return undefined;
  const ofPlaces = captions.filter((shown) => places.some(({ start }) => shown.start === start));
  const { x, y } = new DOMPoint(clientX, clientY).matrixTransform(pressed.getScreenCTM()!.inverse());
  const starts = ofPlaces.map((shown) => DOMRect.fromRect(shown));
  const index = captionAt(starts, x, y);
  const { start, ...place } = places[index]!;
  if (blanksIn(text.slice(start, places[index + 1]?.start)).length === 0) return place;
  return index > 0 ? null : undefined;
}

function CellPicker({
  view,
  marks,
  onPick,
}: { view: SheetGrid; marks: PlaceMarks } & Pick<PlacePickerProps, 'onPick'>) {
  const grid = useMemo(() => withSpareCells(view), [view]);
  function pick(name: string, event: MouseEvent): void {
    const pressed = mergedCellRef(grid, name);
    const shown = cellShownAt(grid, parseCell(pressed)!);
    const caption = shown && captionUnder(shown, event);
    if (caption) {
      onPick({ sheet: grid.name, cell: shown.ref, ...caption });
      return;
    }
    const cell = meantCell(grid, pressed, marks, view.columns.length);
    onPick({ sheet: grid.name, cell, ...guessFieldFromCell(grid, cell) });
  }
  return <SheetGridView sheet={grid} marks={marks} tabIndex={0} onPick={pick} />;
}

function BlankPlacesBanner({ blanks, onAdd }: { blanks: FillTarget[]; onAdd(blanks: FillTarget[]): void }) {
  if (blanks.length < MIN_BLANKS_TO_OFFER) return null;
  return (
    <div className="designer-notice">
      <p>{texts.foundBlanks(blanks.length)}</p>
      <Button variant="secondary" onClick={() => onAdd(blanks)}>
        {texts.addBlanks}
      </Button>
    </div>
  );
}

/** Words mean the blank that follows them, or else the last one of their paragraph, and a box only where there is no blank. */
function blankBehind(
  paragraph: SVGElement,
  { clientX, clientY, currentTarget }: MouseEvent,
): SVGElement | undefined {
  const places = [
    ...currentTarget.querySelectorAll<SVGElement>(`[data-place^="${paragraph.dataset.place}."]`),
  ];
  const written = places.filter((place) => !place.matches('.place--box'));
  const blanks = written.length > 0 ? written : places;
  const next = blanks.find((blank) => {
    const { top, bottom, right } = blank.lastElementChild!.getBoundingClientRect();
    return top > clientY || (bottom > clientY && right > clientX);
  });
  return next ?? blanks.at(-1);
}

/**
 * The empty cell beside a label in a table. Without it, a value would take the label's place. Words without a colon that
 * stand behind others are what an earlier paper says.
 */
function emptyBeside(label: FillTarget, targets: readonly FillTarget[]): FillTarget | undefined {
  const { placement, type } = guessFieldFromText(label);
  const isWords = placement === 'replace' && !type && !label.text.includes(':');
  const isLabel = label.kind === 'paragraph' && (isWords || placement === 'after');
  if (!isLabel || !/\p{L}/u.test(label.text)) return undefined;
  const [own] = label.rects as [PageRect];
  const row = targets
    .filter(({ kind, page, rects: [rect] }) => {
      const isLevel = rect && rect.y < own.y + own.height && rect.y + rect.height > own.y;
      return isLevel && kind === 'paragraph' && page === label.page;
    })
    .sort(({ rects: [one] }, { rects: [other] }) => one!.x - other!.x);
  const [before, next] = [-1, 1].map((step) => row[row.indexOf(label) + step]);
  if (isWords && /\p{L}/u.test(before?.text ?? '')) return undefined;
  return next?.text.trim() === '' ? next : undefined;
}

/** What an earlier paper says in the cell beside a label that ends in a colon, or is bold where no value is. */
function earlierBeside(
  label: FillTarget,
  { cells = [], paragraphs = [], targets }: RenderedPages,
): FillTarget | undefined {
  const { label: name, placement, type } = guessFieldFromText(label);
  const own = cells.find(
    (cell) => cell.paragraphs.length === 1 && label.address === `P${cell.paragraphs[0]}`,
  );
  if (!own || !name || type || placement === 'colon') return undefined;
  const isBold = (number: number | undefined) =>
    paragraphs.some((paragraph) => paragraph.number === number && paragraph.look.bold);
  const column = cells.filter(
    (cell) => cell.table === own.table && cell.column === own.column + own.columnSpan,
  );
  const isNamed = isBold(own.paragraphs[0]) && !column.some((cell) => cell.paragraphs.some(isBold));
  const beside = column.find(({ row }) => row === own.row);
  if (beside?.paragraphs.length !== 1 || (placement !== 'after' && !isNamed)) return undefined;
  const value = targets.find(({ address }) => address === `P${beside.paragraphs[0]}`);
  // "GIÁM ĐỐC" beside "Nơi nhận:" signs there.
  const isValue = EARLIER_VALUE.test(value?.text.trim() ?? '') && /[\p{Ll}\d]/u.test(value!.text);
  return isValue ? value : undefined;
}

interface PlacesPreviewProps {
  rendered: RenderedPages;
  marks: PlaceMarks;
  /** `known` is what the place itself doesn't tell. */
  onPick(target: FillTarget, known?: Partial<PlacedProposal>): void;
}

function PlacesPreview({ rendered, marks, onPick }: PlacesPreviewProps) {
  const { pages, images, targets } = rendered;
  // Blanks come last: they lie on the paragraphs that hold them, and catch their clicks.
  const targetsByPage = useMemo(() => {
    const byPage = pages.map((): FillTarget[] => []);
    for (const kind of ['paragraph', 'blank', 'box']) {
      for (const target of targets) if (target.kind === kind) byPage[target.page]?.push(target);
    }
    return byPage;
  }, [pages, targets]);

  function pick(press: MouseEvent): void {
    const pressed = (press.target as Element).closest<SVGGraphicsElement>('[data-place]');
    if (!pressed) return;
    const targetOf = ({ dataset }: SVGElement) => targets.find(({ address }) => address === dataset.place);
    const paragraph = targetOf(pressed)!;
    const caption = paragraph.kind === 'paragraph' ? captionOnPage(paragraph, pressed, press) : undefined;
    if (caption) {
      onPick(paragraph, caption);
      return;
    }
    const isTaken = pressed.matches('[data-taken]') && caption !== null;
    const blank = isTaken ? undefined : blankBehind(pressed, press);
    const found = blank && targetOf(blank);
    // A date line is one place, unless its blanks have fields of their own.
    const isWhole = !found || (isOfDateLine(found) && !blank.matches('[data-taken]'));
    const target = (isWhole ? targetOf(pressed) : found)!;
    const isLabel = !blank && !isTaken;
    const empty = isLabel && emptyBeside(target, targets);
    const earlier = isLabel && earlierBeside(target, rendered);
    if (empty) onPick({ ...empty, text: target.text });
    else if (earlier) onPick(earlier, { label: guessFieldFromText(target).label, placement: 'replace' });
    else onPick(target);
  }

  return (
    <PageColumn
      className="places-preview"
      pages={pages}
      images={images}
      onClick={pick}
      overlay={(index, isNear) =>
        isNear &&
        targetsByPage[index]!.map((target) => (
          <PlaceTarget key={target.address} target={target} {...marks.get(target.address)} />
        ))
      }
    />
  );
}

interface PlaceTargetProps {
  target: FillTarget;
  /** Of its mark; a place that is not taken has neither. */
  label?: string;
  isActive?: boolean;
}

const PlaceTarget = memo(function PlaceTarget({ target, label, isActive }: PlaceTargetProps) {
  return (
    <g
      className={`place place--${target.kind}`}
      data-place={target.address}
      data-taken={label === undefined ? undefined : ''}
      aria-current={isActive || undefined}
    >
      <title>{label || `${texts.cell} ${target.address}`}</title>
      {target.rects.map(({ x, y, width, height }) => (
        <rect key={`${x}:${y}`} x={x} y={y} width={width} height={height} />
      ))}
    </g>
  );
});
