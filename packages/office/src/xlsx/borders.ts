import { attribute, first, isYes, sibling, type XmlElement } from '../xml';
import { readColor } from './colors';

const SIDES = ['left', 'right', 'top', 'bottom', 'diagonal'] as const;
/** The index of the automatic colour. */
export const AUTOMATIC = '64';
const DEFAULT_COLOR = '#000000';

export interface BorderLine {
  style: string;
  color: string;
}

export interface CellBorder {
  left: BorderLine | null;
  right: BorderLine | null;
  top: BorderLine | null;
  bottom: BorderLine | null;
  /** From the lower left to the upper right corner. */
  diagonalUp?: BorderLine;
  diagonalDown?: BorderLine;
}

/** A side that is absent keeps its line, and one that is false or null loses it. Colours are six hexadecimal digits. */
export type BorderChanges = {
  [side in (typeof SIDES)[number]]?: { style: string; color?: string | null } | false | null;
};

function readLine(node: XmlElement | undefined, theme: readonly string[]): BorderLine | null {
  const style = attribute(node, 'style');
  if (!style || style === 'none') return null;
  return { style, color: readColor(first(node, 'color'), theme) ?? DEFAULT_COLOR };
}

export function readBorder(node: XmlElement, theme: readonly string[]): CellBorder {
  const diagonal = readLine(first(node, 'diagonal'), theme);
  const isOn = (name: string) => diagonal && isYes(attribute(node, name));
  return {
    left: readLine(first(node, 'left') ?? first(node, 'start'), theme),
    right: readLine(first(node, 'right') ?? first(node, 'end'), theme),
    top: readLine(first(node, 'top'), theme),
    bottom: readLine(first(node, 'bottom'), theme),
    ...(isOn('diagonalUp') && { diagonalUp: diagonal! }),
    ...(isOn('diagonalDown') && { diagonalDown: diagonal! }),
  };
}

/** A changed copy of a border. */
export function patchBorder(border: XmlElement, changes: BorderChanges): XmlElement {
  const children = SIDES.map((side) => {
    const line = changes[side];
    if (line === undefined) return first(border, side) ?? sibling(border, side);
    if (!line) return sibling(border, side);
    const color = line.color ? { rgb: `FF${line.color.toUpperCase()}` } : { indexed: AUTOMATIC };
    return sibling(border, side, { style: line.style }, [sibling(border, 'color', color)]);
  });
  return { name: border.name, attributes: { ...border.attributes }, children };
}
