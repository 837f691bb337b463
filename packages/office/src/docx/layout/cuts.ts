import {
  bottomOf,
  emptyFragment,
  itemCount,
  type LaidLine,
  type LayoutBox,
  type LayoutFragment,
  moveBox,
  moveItem,
} from './fragment';
import { heightOfLines, isIndentRun, joinPieces } from './lines';

/* The ways in which the end of a column cuts what is laid. Every line goes to exactly one of the two halves. */

/** Widow and orphan control: each half of a cut paragraph has at least so many lines. */
const MIN_LINES = 2;

const COPY_WORK = 8;

export type Halves = [staying: LayoutFragment, moving: LayoutFragment];

/** Every cut copies all that moves on, so cutting one thing over many pages is work that has to be counted. */
export function costOfCut(whole: LayoutFragment): number {
  const joined = whole.boxes.filter((box) => !box.isSingle).flatMap((box) => box.lines);
  return COPY_WORK * itemCount(whole) + joined.reduce((count, { pieces }) => count + pieces.length, 0);
}

const textOf = (boxes: LayoutBox[], height: number): LayoutFragment => ({
  ...emptyFragment(),
  boxes,
  height,
  isText: true,
});

function withLines(box: LayoutBox, lines: LaidLine[], indent: LayoutBox['runs']): LayoutFragment {
  const height = heightOfLines(lines);
  const runs = [...indent, ...joinPieces(lines.flatMap(({ pieces }) => pieces))];
  return textOf(
    [{ ...box, isSingle: false, isTop: undefined, lines, runs, y0: 0, y1: height, visible: height }],
    height,
  );
}

/** Cuts a plain paragraph so that its first half fits the `available` height. */
export function split({ isText, boxes, height }: LayoutFragment, available: number): Halves | null {
  if (!isText) return null;
  const lines = boxes.flatMap((box) => box.lines);
  let count = 0;
  for (let bottom = 0; count < lines.length - MIN_LINES; count += 1) {
    bottom += lines[count]!.skip + lines[count]!.full;
    if (bottom > available) break;
  }
  if (count < MIN_LINES) return null;

  const box = boxes[0]!;
  if (!box.isSingle) {
    const indent = box.runs.slice(0, 1).filter(isIndentRun);
    return [withLines(box, lines.slice(0, count), indent), withLines(box, lines.slice(count), [])];
  }
  // The line may have been moved down below a floating object, which stays on this page.
  const top = boxes[count]!.y0;
  const moving = boxes.slice(count).map((line, index) => {
    const moved = moveBox(line, 0, -top);
    if (index === 0) moved.lines = [{ ...lines[count]!, skip: 0 }];
    return moved;
  });
  return [textOf(boxes.slice(0, count), boxes[count - 1]!.y1), textOf(moving, height - top)];
}

/** Cuts a table row. The lines that move on begin at the top of their cells, and both halves get all frames. */
export function splitRow(row: LayoutFragment, available: number): Halves | null {
  if (!row.canSplit || row.pictures.length > 0 || row.boxes.some((box) => box.lines.length > 1)) return null;
  const staying = row.boxes.filter(({ y1 }) => y1 <= available);
  const moving = row.boxes.filter(({ y1 }) => y1 > available);
  if (staying.length === 0 || moving.length === 0) return null;

  const tops = new Map<number | undefined, number>();
  for (const { cell, y0 } of moving) tops.set(cell, Math.min(y0, tops.get(cell) ?? y0));
  const half = (boxes: LayoutBox[]): LayoutFragment => {
    const height = bottomOf(boxes);
    return { ...row, boxes, height, frames: row.frames.map((frame) => ({ ...frame, y0: 0, y1: height })) };
  };
  return [
    half(staying),
    half(moving.map((box) => moveBox(box, 0, (row.paddingTop ?? 0) - tops.get(box.cell)!))),
  ];
}

const topOf = (boxes: readonly LayoutBox[]) =>
  boxes.reduce((top, { y0 }) => Math.min(top, y0), Number.POSITIVE_INFINITY);

/**
 * The last resort, for what would stay whole if any page could hold it: a straight cut above the first line that
 * does not fit. With `keepsFirstLine` the topmost lines stay even when they are too tall.
 */
export function cutThrough(whole: LayoutFragment, available: number, keepsFirstLine: boolean): Halves | null {
  const { boxes, frames, pictures } = whole;
  const top = topOf(boxes);
  const cut = topOf(boxes.filter(({ y0, y1 }) => y1 > available && !(keepsFirstLine && y0 === top)));
  if (cut === top || cut === Number.POSITIVE_INFINITY) return null;

  const isAbove = ({ y0 }: { y0: number }) => y0 < cut;
  const above = boxes.filter(isAbove);
  const height = Math.max(Math.min(cut, available), bottomOf(above));
  const staying = {
    height,
    boxes: above,
    frames: frames.filter(isAbove).map((frame) => ({ ...frame, y1: Math.min(frame.y1, height) })),
    pictures: pictures.filter(isAbove),
  };
  const moving = {
    height: whole.height - cut,
    boxes: boxes.filter((box) => !isAbove(box)).map((box) => moveBox(box, 0, -cut)),
    frames: frames
      .filter((frame) => !isAbove(frame) || frame.y1 > Math.max(cut, height))
      .map((frame) => ({ ...frame, y0: Math.max(0, frame.y0 - cut), y1: frame.y1 - cut })),
    pictures: pictures.filter((picture) => !isAbove(picture)).map((picture) => moveItem(picture, 0, -cut)),
  };
  return [staying, moving];
}
