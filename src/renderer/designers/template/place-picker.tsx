import {
  type CellAddress,
  cellName,
  lastCellOf,
  parseCell,
  parseRange,
  rangeContains,
} from '@qor/core/cells';
import type { TemplateField } from '@qor/core/template-fields';
import type { FillTarget, RenderedPages } from '@qor/office/page-model';
import type { GridCell, SheetGrid } from '@qor/office/xlsx/sheet-grid';
import { type MouseEvent, memo, useMemo } from 'react';
import type { TemplatePreview } from '../../../shared/records/templates';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { PageColumn } from '../../ui/pages/page-viewer';
import { isNumeric, textAlignOf, textWidth, wrapsText } from '../sheet/cell-css';
import { cellCovering, isMerged, type PlaceMarks, styleOf, withSpareCells } from '../sheet/grid';
import { mergedCellRef } from '../sheet/selection';
import { SheetGridView } from '../sheet/sheet-grid-view';
import { columnHeading } from './column-headings';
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
      <PlacesPreview rendered={view} marks={marks} onPick={(target) => onPick(propose(standing(target)))} />
    </>
  );
}

/** Behind a label that ends in a colon the grid may show its dots: they are a blank of the label's own cell. */
const ENDS_IN_DOTS = /[.…_]{2,}\s*$/;
const BLANK = /^[\s.…_]*$/;
const MAX_LABEL_LENGTH = 40;
/** On the own sheet alone. */
const REFERENCES = /(?<![\w!'.:$])\$?[A-Z]{1,3}\$?\d+(?::\$?[A-Z]{1,3}\$?\d+)?(?![\w(])/g;

const textIn = (cell: GridCell | undefined) => cell?.text.trim() ?? '';

/** The first column that the text of a label leaves free: it may run on over the empty cells behind its own. */
function columnBehind(grid: SheetGrid, label: GridCell): number {
  const next = lastCellOf(label).column + 1;
  const style = styleOf(grid, label);
  const isInside = isMerged(label) || isNumeric(label) || wrapsText(style);
  if (isInside || textAlignOf(label, style) !== 'left') return next;
  let free = label.column;
  for (let rest = textWidth(textIn(label), style.font); rest > 0; free += 1)
    rest -= grid.columns[free - 1] ?? rest;
  return free;
}

/** The label before an empty cell over which its text runs on. */
function labelOver(grid: SheetGrid, { row, column }: CellAddress): GridCell | undefined {
  const label = grid.cells.findLast((cell) => cell.row === row && cell.column < column && textIn(cell));
  return label && columnBehind(grid, label) > column ? label : undefined;
}

/**
 * The cell that a press beside a label means. A label too long for its own cell runs on over the empty ones behind it,
 * and a value in one of those would cut it: the first one that it doesn't reach is taken.
 */
function cellBehindLabel(grid: SheetGrid, name: string): string {
  const { row, column } = parseCell(name)!;
  const label = textIn(cellCovering(grid, { row, column })) ? undefined : labelOver(grid, { row, column });
  if (!label) return name;
  const free = columnBehind(grid, label);
  if (ENDS_IN_DOTS.test(label.text)) return label.ref;
  const isFree = free <= grid.columns.length && !textIn(cellCovering(grid, { row, column: free }));
  return isFree ? mergedCellRef(grid, cellName({ row, column: free })) : name;
}

/**
 * The cell beside a label that was pressed itself, which is empty or has a field. Words without a colon may as well be a
 * title, or what an earlier paper said: they are a label where that cell is one that a formula reads, or that the form has
 * drawn. What lies behind the `used` columns may not be on the paper.
 */
function cellOfLabel(grid: SheetGrid, name: string, marks: PlaceMarks, used: number): string | undefined {
  const label = cellCovering(grid, parseCell(name)!);
  if (!label || BLANK.test(label.text) || label.isFormula || isNumeric(label)) return undefined;
  const { placement } = guessFieldFromCell(grid, name);
  if (placement !== 'after' && (placement !== 'replace' || label.text.includes(':'))) return undefined;

  const { row } = label;
  const cellOn = (column: number) => cellCovering(grid, { row, column });
  const nameOf = (column: number) => mergedCellRef(grid, cellName({ row, column }));
  const hasColon = placement === 'after';
  const before = cellOn(label.column - 1);
  // "Nguyễn Văn An" behind "Họ tên"
  if (!hasColon && before && textIn(before) && !isNumeric(before)) return undefined;

  const next = lastCellOf(label).column + 1;
  const isFree = (column: number) =>
    marks.has(nameOf(column)) || (!cellOn(column)?.isFormula && BLANK.test(cellOn(column)?.text ?? ''));
  let end = next;
  while (end <= grid.columns.length && isFree(end)) end += 1;
  const places = Array.from({ length: end - next }, (_, index) => next + index);

  const references = grid.cells.flatMap(({ formula }) => formula?.match(REFERENCES) ?? []);
  const ranges = [...references, ...(grid.readElsewhere ?? [])].flatMap(
    (reference) => parseRange(reference) ?? [],
  );
  const isRead = (column: number) =>
    ranges.some((range) => {
      const isCell = cellName(range.from) === cellName(range.to);
      return (isCell || column === next) && rangeContains(range, { row, column });
    });
  const read = places.find(isRead);
  if (read) return nameOf(read);

  const isDrawn = (column: number) => {
    const { border, fill } = styleOf(grid, cellOn(column));
    return Boolean(isMerged(cellOn(column)) || border?.bottom || fill || textIn(cellOn(column)));
  };
  const free = columnBehind(grid, label);
  const drawn = places.find((column) => column >= free && column <= used && isDrawn(column));
  if (drawn && (hasColon || !columnHeading(grid, label, false))) return nameOf(drawn);
  // A sentence goes on behind its colon, and a formula has the value of "Bằng chữ:".
  const isShort = hasColon && label.text.length <= MAX_LABEL_LENGTH && !cellOn(end)?.isFormula;
  return isShort && free <= used && places.includes(free) ? nameOf(free) : undefined;
}

/** Of several captions in a cell the one at which the pointer is, or the last one before it. */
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
  const found = starts.findLastIndex(
    ({ top, bottom, left }) => bottom < clientY || (top <= clientY && left <= clientX),
  );
  const { start, ...place } = places[Math.max(0, found)]!;
  return place;
}

function CellPicker({
  view,
  marks,
  onPick,
}: { view: SheetGrid; marks: PlaceMarks } & Pick<PlacePickerProps, 'onPick'>) {
  const grid = useMemo(() => withSpareCells(view), [view]);
  function pick(name: string, event: MouseEvent): void {
    const pressed = mergedCellRef(grid, name);
    const position = parseCell(pressed)!;
    const own = cellCovering(grid, position);
    const label = textIn(own) ? own : labelOver(grid, position);
    const caption = label && captionUnder(label, event);
    if (caption) {
      onPick({ sheet: grid.name, cell: label.ref, ...caption });
      return;
    }
    const cell = marks.has(pressed)
      ? pressed
      : (cellOfLabel(grid, pressed, marks, view.columns.length) ?? cellBehindLabel(grid, pressed));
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

interface PlacesPreviewProps {
  rendered: RenderedPages;
  marks: PlaceMarks;
  onPick(target: FillTarget): void;
}

function PlacesPreview({ rendered: { pages, images, targets }, marks, onPick }: PlacesPreviewProps) {
  // Blanks come last: they lie on the paragraphs that hold them, and catch their clicks.
  const targetsByPage = useMemo(() => {
    const byPage = pages.map((): FillTarget[] => []);
    for (const kind of ['paragraph', 'blank', 'box']) {
      for (const target of targets) if (target.kind === kind) byPage[target.page]?.push(target);
    }
    return byPage;
  }, [pages, targets]);

  function pick(press: MouseEvent): void {
    const pressed = (press.target as Element).closest<SVGElement>('[data-place]');
    if (!pressed) return;
    const targetOf = ({ dataset }: SVGElement) => targets.find(({ address }) => address === dataset.place);
    const blank = pressed.matches('[data-taken]') ? undefined : blankBehind(pressed, press);
    const found = blank && targetOf(blank);
    // A date line is one place, unless its blanks have fields of their own.
    const isWhole = !found || (isOfDateLine(found) && !blank.matches('[data-taken]'));
    onPick((isWhole ? targetOf(pressed) : found)!);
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
