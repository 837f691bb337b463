import { BOXES } from '@qor/core/cell-content';
import { parseCell } from '@qor/core/cells';
import { isSentence, placeAt, placesIn, pressStarts } from '@qor/core/placement';
import type { TemplateField } from '@qor/core/template-fields';
import type { FillTarget, PageRect, RenderedPages, TableCellPlace } from '@qor/office/page-model';
import type { GridCell, SheetGrid } from '@qor/office/xlsx/sheet-grid';
import { type MouseEvent, memo, useMemo } from 'react';
import type { TemplatePreview } from '../../../shared/records/templates';
import { useUiStore } from '../../client/ui-state';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { PageColumn } from '../../ui/pages/page-viewer';
import { isBlank, type PlaceMarks, withSpareCells } from '../sheet/grid';
import { mergedCellRef } from '../sheet/selection';
import { SheetGridView } from '../sheet/sheet-grid-view';
import { cellShownAt, EARLIER_VALUE, isSentenceOfForm, meantCell } from './pressed-cell';
import {
  cleanFieldLabel,
  dayBeside,
  guessFieldFromCell,
  guessFieldFromText,
  guessFieldIn,
  isFilledByParagraph,
  isOfDateLine,
  type PlacedProposal,
  type Proposal,
  unboundBlanks,
} from './proposals';
import { captionInTable } from './table-captions';

const texts = uiTexts.template;

const MIN_BLANKS_TO_OFFER = 2;
const MAX_SIGNED_LINES = 2;
/** Some fonts draw boxes in place of characters of their own. */
const SHOWN_BOX = new RegExp(`[${BOXES}\\p{Co}]`, 'u');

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

  const showToast = useUiStore((state) => state.showToast);
  const onMiss = () => showToast({ text: texts.noPlace });
  if (view.kind === 'grid') return <CellPicker {...{ view, marks, onPick, onMiss }} />;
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
        {...{ marks, fields, onMiss }}
        onPick={(target, field) => {
          const { address: cell } = standing(target);
          onPick(field ? { sheet: view.name, cell, ...field } : propose(standing(target)));
        }}
      />
    </>
  );
}

/** Of some letters of a text the one at which a point is, or the last one before it. */
function lastBefore(letters: readonly DOMRect[], x: number, y: number): number {
  const found = letters.findLastIndex(({ top, bottom, left }) => bottom < y || (top <= y && left <= x));
  return Math.max(0, found);
}

/** Where in the text of a cell a press is; undefined where it means the same everywhere. */
function pressedIn(cell: GridCell, { target, clientX, clientY }: MouseEvent): number | undefined {
  const starts = pressStarts(cell.text);
  const table = (target as Element).closest('table');
  const element = starts.length > 1 && table?.querySelector(`[data-cell="${cell.ref}"]`);
  if (!element || element.textContent !== cell.text) return undefined;
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  const letters: DOMRect[] = [];
  for (let offset = 0; texts.nextNode(); ) {
    const { length } = texts.currentNode as Text;
    for (const start of starts.slice(letters.length)) {
      if (start >= offset + length) break;
      const letter = document.createRange();
      letter.setStart(texts.currentNode, start - offset);
      letter.setEnd(texts.currentNode, start - offset + 1);
      letters.push(letter.getBoundingClientRect());
    }
    offset += length;
  }
  return starts[lastBefore(letters, clientX, clientY)];
}

function CellPicker({
  view,
  marks,
  onPick,
  onMiss,
}: { view: SheetGrid; marks: PlaceMarks; onMiss(): void } & Pick<PlacePickerProps, 'onPick'>) {
  const grid = useMemo(() => withSpareCells(view), [view]);
  function pick(name: string, event: MouseEvent) {
    const pressed = mergedCellRef(grid, name);
    const shown = cellShownAt(grid, parseCell(pressed)!);
    const at = shown && pressedIn(shown, event);
    const field = shown && at !== undefined && guessFieldIn(shown.text, at);
    if (field) return onPick({ sheet: grid.name, cell: shown.ref, ...field });
    const cell = meantCell(grid, pressed, marks, view.columns.length);
    if (shown && !marks.has(shown.ref)) {
      const hasPlaces = placesIn(shown.text).length > 0;
      const isSentence = !hasPlaces && cell === shown.ref && isSentenceOfForm(grid, shown);
      if (isSentence || (hasPlaces && at !== undefined)) return onMiss();
    }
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

/** The paragraphs at the height of one, as in the cells of a table row, from left to right. */
function lineOf(paragraph: FillTarget, targets: readonly FillTarget[]): FillTarget[] {
  const [own] = paragraph.rects as [PageRect];
  return targets
    .filter(({ kind, page, rects: [rect] }) => {
      const isLevel = rect && rect.y < own.y + own.height && rect.y + rect.height > own.y;
      return isLevel && kind === 'paragraph' && page === paragraph.page;
    })
    .sort(({ rects: [one] }, { rects: [other] }) => one!.x - other!.x);
}

/**
 * The cell beside a label, whose place a value would take otherwise: an empty one, or what an earlier paper says there. Words
 * without a colon are a label where nothing stands before them. An earlier value has a bold label, or a line of two cells:
 * "Họ và tên | Nguyễn Thị An". Titles, and who signs below them, have fewer lines.
 */
function cellBeside(
  label: FillTarget,
  { cells = [], paragraphs = [], targets }: RenderedPages,
): FillTarget | undefined {
  const { placement, type } = guessFieldFromText(label);
  const line = lineOf(label, targets);
  const [before, next] = [-1, 1].map((step) => line[line.indexOf(label) + step]);
  const hasColon = placement === 'after';
  if (!next || type || !(hasColon || placement === 'replace') || !/\p{L}/u.test(label.text)) return undefined;
  if (isBlank(next.text)) {
    const dots = targets.find(({ address }) => address === `${next.address}.1`);
    const isHalfFilled = dots && (isBlank(line[0]!.text) || line.some(({ text }) => /\d/.test(text)));
    const isOfList = isHalfFilled || /\p{L}/u.test(before?.text ?? '');
    return isOfList && !hasColon ? undefined : (dots ?? next);
  }
  const [own, beside] = [label, next].map(({ address }) =>
    cells.find((cell) => cell.paragraphs.length === 1 && address === `P${cell.paragraphs[0]}`),
  );
  // "GIÁM ĐỐC" beside "Nơi nhận:" signs there.
  const isValue = EARLIER_VALUE.test(next.text.trim()) && /[\p{Ll}\d]/u.test(next.text);
  if (!own || !beside || !isValue || hasColon) return own && beside && isValue ? next : undefined;
  const isBold = (cell: TableCellPlace) =>
    paragraphs.some(({ number, look }) => look.bold && cell.paragraphs.includes(number));
  const table = cells.filter((cell) => cell.table === own.table);
  const column = table.filter((cell) => cell.column === beside.column);
  const isPair =
    column.length > MAX_SIGNED_LINES &&
    table.every((cell) => cell.column <= beside.column) &&
    /\p{L} \p{Ll}/u.test(label.text.normalize('NFC'));
  return (isPair || isBold(own)) && !column.some(isBold) ? next : undefined;
}

interface Meant {
  target: FillTarget;
  /** What the field is likely to be, where the target alone doesn't say it. */
  field?: Proposal | undefined;
}

/** What a press on the words of a paragraph means; undefined where they stay. */
function meantBy(
  { x, y }: DOMPoint,
  paragraph: FillTarget,
  rendered: RenderedPages,
  { marks, fields }: Pick<PlacesPreviewProps, 'marks' | 'fields'>,
): Meant | undefined {
  const { targets, cells = [] } = rendered;
  const { address, text, pressStarts: starts = [] } = paragraph;
  const letters = starts.map((shown) => DOMRect.fromRect(shown));
  const at = starts[lastBefore(letters, x, y)]?.start ?? 0;
  const places = placesIn(text);
  const place = placeAt(places, at);
  const guess = guessFieldIn(text, at, true);
  const line = lineOf(paragraph, targets);
  const field = guess && dayBeside(line[line.indexOf(paragraph) - 1]?.text ?? '', text, guess);

  // Words mean the blank that follows them, or else the last one of their paragraph, and a box only where there is no blank.
  const inside = targets.filter((other) => other.address.startsWith(`${address}.`));
  const written = inside.filter(({ kind }) => kind === 'blank');
  const open = written.length > 0 ? written : inside;
  const isBehind = ({ rects }: FillTarget) => {
    const last = rects.at(-1)!;
    return last.y > y || (last.y + last.height > y && last.x + last.width > x);
  };
  const blank = open.find(isBehind) ?? open.at(-1);
  // Lists and boxes of older versions of Word have no characters, so that their words look like those of the paragraph.
  const isFormField =
    blank?.field && (place?.kind === 'end' || (blank.kind === 'box' && !SHOWN_BOX.test(text)));
  // A date line is one place, unless its blanks have fields of their own.
  const isOpen = place
    ? place.kind === 'blank' || isFormField || (blank && isOfDateLine(blank) && marks.has(blank.address))
    : places.length === 0;
  const standing = fields.filter(({ cell }) => cell === address);
  const isTaken = standing.some(({ placement, token }) =>
    placement === 'colon' ? field?.names?.includes(token) : !place,
  );
  if (blank && isOpen && !isTaken) return { target: blank };

  const caption = field?.label ? '' : cleanFieldLabel(captionInTable(Number(address.slice(1)), rendered));
  // Behind other words stands a value, which is no label of the next cell, unless that is empty.
  const index = line.indexOf(paragraph);
  const isValue =
    caption &&
    !isBlank(line[index + 1]?.text ?? '') &&
    line.slice(0, index).some((other) => /\p{L}\p{Ll}/u.test(other.text));
  const isLabel = standing.length === 0 && !isValue && !field?.marks && (!place || place.kind === 'end');
  const beside = isLabel && cellBeside(paragraph, rendered);
  if (beside)
    return { target: beside, field: { label: guessFieldFromText(paragraph).label, placement: 'replace' } };
  const isWhole = standing.some(({ placement }) => placement !== 'colon');
  const isInTable = cells.some(({ paragraphs }) => paragraphs.some((number) => address === `P${number}`));
  const isMeant = field || isWhole || (places.length === 0 && (isInTable || !isSentence(text)));
  if (!isMeant) return undefined;
  const guessed = field ?? guessFieldFromText(paragraph);
  return { target: paragraph, field: caption ? { ...guessed, label: caption } : field };
}

interface PlacesPreviewProps extends Pick<PlacePickerProps, 'fields'> {
  rendered: RenderedPages;
  marks: PlaceMarks;
  onPick(target: FillTarget, field?: Proposal): void;
  onMiss(): void;
}

function PlacesPreview({ rendered, marks, fields, onPick, onMiss }: PlacesPreviewProps) {
  const { pages, images, targets } = rendered;
  // Blanks come last: they lie on the paragraphs that hold them, and catch their clicks.
  const targetsByPage = useMemo(() => {
    const byPage = pages.map((): FillTarget[] => []);
    for (const kind of ['paragraph', 'blank', 'box']) {
      for (const target of targets) if (target.kind === kind) byPage[target.page]?.push(target);
    }
    return byPage;
  }, [pages, targets]);

  function pick({ target: element, clientX, clientY }: MouseEvent): void {
    const pressed = (element as Element).closest<SVGGraphicsElement>('[data-place]');
    if (!pressed) return;
    const target = targets.find(({ address }) => address === pressed.dataset.place)!;
    // The page has a scale of its own.
    const point = new DOMPoint(clientX, clientY).matrixTransform(pressed.getScreenCTM()!.inverse());
    const isWords = target.kind === 'paragraph';
    const meant = isWords ? meantBy(point, target, rendered, { marks, fields }) : { target };
    if (meant) onPick(meant.target, meant.field);
    else onMiss();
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
