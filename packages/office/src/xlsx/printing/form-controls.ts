/** The form controls and embedded objects of a sheet, which stand in the drawing as shapes with nothing but a text. */
import type { Relationship } from '../../archive';
import { EMU_PER_PIXEL } from '../../drawingml/markup';
import type { Graphic, PathStep } from '../../drawingml/placed-drawing';
import type { Warnings } from '../../page-items';
import type { PageRect } from '../../page-model';
import { attribute, element, elements, first, isNamed, textOf, walk, type XmlElement } from '../../xml';
import { mendLineBreaks } from '../editing/shift-parts';
import type { Sheet } from '../sheet';

const BLACK = '000000';
/** Of the square that is ticked, and what is left free before it. */
const MARK_SIZE = 8.5;
const MARK_INSET = 2;
const TICK: readonly PathStep[] = [
  ['M', [0.2, 0.5]],
  ['L', [0.42, 0.75]],
  ['L', [0.82, 0.22]],
];
/** The controls that VML names otherwise than `ctrlProp`, or that it alone may hold. */
const VML_KINDS: ReadonlyMap<string, string> = new Map([
  ['Checkbox', 'CheckBox'],
  ['Radio', 'Radio'],
  ['Label', 'Label'],
]);
/** The sizes of VML texts are twentieths of a point, those of DrawingML hundredths. */
const SIZE_FACTOR = 5;

export interface SheetObject {
  /** "CheckBox", "Radio" and the like; absent for an embedded object. */
  kind?: string;
  isChecked: boolean;
  isPrinted: boolean;
  /** The relationship of the picture that it left of itself. */
  picture?: string;
}

export const isNo = (value: string | undefined) => value === '0' || value === 'false';

/** The elements below a part of the worksheet, whichever versions of the program they are written for. */
const choicesIn = (node: XmlElement | undefined): XmlElement[] =>
  elements(node).flatMap((child) =>
    isNamed(child, 'AlternateContent') ? choicesIn(first(child, 'Choice')) : child,
  );

/** By the number of their shapes. */
export function readObjects(
  sheet: Sheet,
  relationships: ReadonlyMap<string, Relationship>,
): Map<string, SheetObject> {
  const { archive } = sheet.workbook;
  const lists = choicesIn(sheet.root).filter(
    (node) => isNamed(node, 'controls') || isNamed(node, 'oleObjects'),
  );
  const objects = lists.flatMap(choicesIn).map((node): [string, SheetObject] => {
    const look = first(node, 'controlPr') ?? first(node, 'objectPr');
    const related = relationships.get(attribute(node, 'id') ?? '');
    const control = related?.type === 'ctrlProp' ? archive.xml(related.target) : undefined;
    return [
      attribute(node, 'shapeId') ?? '',
      {
        kind: attribute(control, 'objectType'),
        isChecked: attribute(control, 'checked') === 'Checked',
        isPrinted: !isNo(attribute(look, 'print')),
        picture: attribute(look, 'id'),
      },
    ];
  });
  return new Map(objects);
}

const wordsIn = (node: XmlElement | undefined): string =>
  (node?.children ?? [])
    .map((child) => (typeof child === 'string' ? child : isNamed(child, 'br') ? ' ' : wordsIn(child)))
    .join('');

/** A control that VML describes, in the words of a drawing. */
function anchorOf(shape: XmlElement, id: string): XmlElement {
  const numbers = textOf(first(shape, 'ClientData', 'Anchor'))
    .split(',')
    .map(Number);
  const parent = (name: string, ...children: (XmlElement | string)[]) => element(name, {}, children);
  const marker = (name: string, from: number) => {
    const [column = 0, x = 0, row = 0, y = 0] = numbers.slice(from);
    const offset = (pixels: number) => String(pixels * EMU_PER_PIXEL);
    return parent(
      name,
      ...[parent('col', String(column)), parent('colOff', offset(x))],
      ...[parent('row', String(row)), parent('rowOff', offset(y))],
    );
  };
  const textBox = first(shape, 'textbox');
  let size = 0;
  if (textBox) walk(textBox, (node) => (size ||= Number(attribute(node, 'size')) || 0));
  const words = wordsIn(textBox).replace(/\s+/g, ' ').trim();
  const run = parent(
    'r',
    element('rPr', { sz: size > 0 ? String(size * SIZE_FACTOR) : null }),
    parent('t', words),
  );
  const insets = { lIns: '18288', tIns: '18288', rIns: '0', bIns: '18288', anchor: 'ctr' };
  const body = parent('txBody', element('bodyPr', insets), parent('p', run));
  const look = parent('sp', parent('nvSpPr', element('cNvPr', { id })), body);
  return parent('twoCellAnchor', marker('from', 0), marker('to', 4), look);
}

/** Adds the controls that only the VML of a sheet describes, as Excel 2007 left them, and gives their anchors. */
export function readOlderControls(
  sheet: Sheet,
  relationships: ReadonlyMap<string, Relationship>,
  objects: Map<string, SheetObject>,
  warnings: Warnings,
): XmlElement[] {
  const { archive } = sheet.workbook;
  const { target = '' } = relationships.get(attribute(first(sheet.root, 'legacyDrawing'), 'id') ?? '') ?? {};
  const bytes = archive.bytes(target);
  // Nearly always these parts hold notes alone.
  if (!bytes || !/ObjectType="(Checkbox|Radio|Label)"/.test(new TextDecoder().decode(bytes))) return [];
  let root: XmlElement | undefined;
  try {
    mendLineBreaks(archive, target);
    root = archive.xml(target);
  } catch {
    // The HTML in these texts need not be XML. The sheet has more to show than its controls.
    warnings.add('shapes');
  }
  return elements(root, 'shape').flatMap((shape) => {
    const data = first(shape, 'ClientData');
    const kind = VML_KINDS.get(attribute(data, 'ObjectType') ?? '');
    const id = (attribute(shape, 'spid') ?? attribute(shape, 'id') ?? '').replace('_x0000_s', '');
    if (!kind || objects.has(id) || /visibility: *hidden/.test(attribute(shape, 'style') ?? '')) return [];
    const isPrinted = textOf(first(data, 'PrintObject')) !== 'False';
    objects.set(id, { kind, isChecked: textOf(first(data, 'Checked')) === '1', isPrinted });
    return anchorOf(shape, id);
  });
}

/** The little square or circle at the left of a control's box with its tick or dot, and the room that they leave. */
export function markOf(
  { kind, isChecked }: SheetObject,
  box: PageRect,
): { drawn: { graphic: Graphic; box: PageRect }[]; room: PageRect } {
  if (kind === 'Label') return { drawn: [], room: box };
  const geometry = kind === 'Radio' ? 'ellipse' : 'rect';
  const [x, y] = [box.x + MARK_INSET, box.y + (box.height - MARK_SIZE) / 2];
  const square = { x, y, width: MARK_SIZE, height: MARK_SIZE };
  const outline = { color: BLACK, points: 0.75 };
  const drawn: { graphic: Graphic; box: PageRect }[] = [
    { graphic: { shape: { fill: 'FFFFFF', outline, geometry } }, box: square },
  ];
  if (isChecked && kind === 'Radio') {
    const [inset, size] = [MARK_SIZE / 4, MARK_SIZE / 2];
    const dot = { x: x + inset, y: y + inset, width: size, height: size };
    drawn.push({ graphic: { shape: { fill: BLACK, outline: null, geometry } }, box: dot });
  } else if (isChecked) {
    const tick = { fill: null, outline: { color: BLACK, points: 1.25 }, geometry, path: TICK } as const;
    drawn.push({ graphic: { shape: tick }, box: square });
  }
  const taken = MARK_INSET + MARK_SIZE;
  return { drawn, room: { ...box, x: box.x + taken, width: box.width - taken } };
}
