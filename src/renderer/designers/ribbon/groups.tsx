/*
 * Offers the ribbon's tools for fonts, fills, borders, vertical alignment and page setup, built
 * from the general controls and pickers. The tools hold no state: they show the current values
 * from their props and hand each pick to the caller as a small change. What is offered depends on
 * the props, so the same tools serve sheets and Word tables. A caller has to pass the new values
 * back in before a tool shows them.
 */
import {
  BORDER_KINDS,
  type BorderKind,
  LINE_STYLES,
  PAGE_FITS,
  PAGE_ORIENTATIONS,
  PAPER_NAMES,
  type PageFit,
  type PageOrientation,
  type PaperName,
  SHEET_BORDER_KINDS,
  type SheetBorderKind,
} from '@qor/core/editing';
import type { FontChange, PageEdit } from '@qor/core/payloads';
import type { ReactNode } from 'react';
import { uiTexts } from '../../texts/ui-texts';
import { Icon } from '../../ui/icon';
import { RibbonGroup, ToolSelect, ToolToggleButton } from './controls';
import { type BorderLineChoice, BorderPicker, PaletteColorPicker } from './pickers';

const texts = uiTexts.sheet;

const RIBBON_FONTS = [
  'Times New Roman',
  'Arial',
  'Calibri',
  'Cambria',
  'Tahoma',
  'Verdana',
  'Segoe UI',
  'Courier New',
];
const RIBBON_FONT_SIZES = [8, 9, 10, 11, 12, 13, 14, 16, 18, 20, 24, 28, 36];

/**
 * Each name is at once a key of the texts, of the font and of the change that is sent, so the
 * three have to agree.
 */
const FONT_TOGGLES = [
  ['bold', <b key="B">B</b>],
  ['italic', <i key="I">I</i>],
  ['underline', <u key="U">U</u>],
  ['strike', <s key="S">S</s>],
] as const;

/** A font or a size of the file that the list lacks is still shown, and can be kept. */
function withCurrentChoice<Value>(list: readonly Value[], current: Value): readonly Value[] {
  // The current value goes to the front, unsorted: 10.5 gives 10.5, 8, 9 and so on. Without it the
  // select would have no option for its value.
  return list.includes(current) ? list : [current, ...list];
}

/**
 * Makes the pairs of value and text that `ToolSelect` takes, for values that are their own text:
 * 11 becomes 11 and "11".
 */
const named = <Value extends string | number>(values: readonly Value[]) =>
  values.map((value) => [value, String(value)] as const);

interface FontToolsProps {
  font: { name: string; size: number; bold: boolean; italic: boolean; underline: boolean; strike?: boolean };
  /** Each change holds one property. */
  onChange(change: FontChange & { strike?: boolean }): void;
  /**
   * The strike button is left out unless this is set.
   */
  offersStrike?: boolean;
  /** Further tools of the group. */
  children?: ReactNode;
}

/**
 * A toggle sends the opposite of what the font holds now. A missing `strike` counts as off, so the
 * first press sends true.
 */
export function FontTools({ font, onChange, offersStrike = false, children }: FontToolsProps) {
  return (
    <RibbonGroup label={texts.groups.font}>
      <ToolSelect
        label={texts.font}
        width="9rem"
        items={named(withCurrentChoice(RIBBON_FONTS, font.name))}
        value={font.name}
        onPick={(name) => onChange({ name })}
      />
      <ToolSelect
        label={texts.size}
        width="3.5rem"
        items={named(withCurrentChoice(RIBBON_FONT_SIZES, font.size))}
        value={font.size}
        onPick={(size) => onChange({ size })}
      />
      {FONT_TOGGLES.filter(([name]) => offersStrike || name !== 'strike').map(([name, letter]) => (
        <ToolToggleButton
          key={name}
          label={texts[name]}
          isPressed={Boolean(font[name])}
          onClick={() => onChange({ [name]: !font[name] })}
        >
          {letter}
        </ToolToggleButton>
      ))}
      <PaletteColorPicker
        label={texts.color}
        icon={<b>A</b>}
        startColor="FF0000"
        onPick={(color) => onChange({ color })}
      />
      {children}
    </RibbonGroup>
  );
}

/**
 * Null removes the fill; a string is the picked colour.
 */
type FillChange = { fill: string | null };

/** Cells of a Word table take fewer kinds of border, and no line of one's own choice. */
type FillBorderToolsProps =
  | {
      /**
       * `isSheet` tells the two forms apart for the type checker, so a border kind meant for
       * sheets can't reach a handler that takes only the smaller set.
       */
      isSheet: true;
      onChange(change: FillChange | { border: SheetBorderKind; line?: BorderLineChoice }): void;
    }
  | { isSheet?: false; onChange(change: FillChange | { border: BorderKind }): void };

export function FillBorderTools({ isSheet, onChange }: FillBorderToolsProps) {
  // `isSheet` and `onChange` must be narrowed together, hence two separate pickers. Only the
  // sheet's one gets line styles and passes a line on.
  return (
    <>
      <PaletteColorPicker
        label={texts.fill}
        icon={<Icon name="fill" size={15} />}
        startColor="FFFF00"
        onPick={(fill) => onChange({ fill })}
        onNoFill={() => onChange({ fill: null })}
      />
      {isSheet ? (
        <BorderPicker
          kinds={SHEET_BORDER_KINDS}
          lineStyles={LINE_STYLES}
          onPick={(border, line) => onChange({ border, line })}
        />
      ) : (
        <BorderPicker kinds={BORDER_KINDS} onPick={(border) => onChange({ border })} />
      )}
    </>
  );
}

/**
 * The names also complete the icon names, as in "valign-top", and are keys of the labels.
 */
const VERTICAL_ALIGNMENTS = ['top', 'center', 'bottom'] as const;

interface VerticalAlignToolsProps {
  /**
   * With undefined or a value outside the list, no button appears pressed.
   */
  current: string | undefined;
  onPick(vertical: (typeof VERTICAL_ALIGNMENTS)[number]): void;
}

/**
 * Returns the bare buttons without a group, so the caller places them among other tools. Pressing
 * the active one sends the same value again; it does not switch the alignment off.
 */
export function VerticalAlignTools({ current, onPick }: VerticalAlignToolsProps) {
  return VERTICAL_ALIGNMENTS.map((vertical) => (
    <ToolToggleButton
      key={vertical}
      label={texts.valign[vertical]}
      isPressed={vertical === current}
      onClick={() => onPick(vertical)}
    >
      <Icon name={`valign-${vertical}`} />
    </ToolToggleButton>
  ));
}

interface PageToolsProps {
  orientation: PageOrientation;
  /** These two are offered only where they are given. */
  fit?: PageFit;
  /**
   * Left undefined, its select is missing altogether. A `fit` of "none" is a non-empty string and
   * so still shows its select.
   */
  paper?: PaperName;
  onEdit(edit: PageEdit): void;
}

/**
 * Every edit carries just the property that was picked, next to its kind, so the others are not
 * sent along.
 */
export function PageTools({ orientation: current, fit, paper, onEdit }: PageToolsProps) {
  return (
    <RibbonGroup label={texts.groups.page}>
      {PAGE_ORIENTATIONS.map((orientation) => (
        <ToolToggleButton
          key={orientation}
          label={texts.orientations[orientation]}
          isPressed={orientation === current}
          onClick={() => onEdit({ kind: 'page', orientation })}
        >
          <Icon name={orientation} />
        </ToolToggleButton>
      ))}
      {paper && (
        <ToolSelect
          label={texts.paper}
          items={named(PAPER_NAMES)}
          value={paper}
          onPick={(picked) => onEdit({ kind: 'page', paper: picked })}
        />
      )}
      {fit && (
        <ToolSelect
          label={texts.fit}
          items={PAGE_FITS.map((item) => [item, texts.fits[item]])}
          value={fit}
          onPick={(picked) => onEdit({ kind: 'page', fit: picked })}
        />
      )}
    </RibbonGroup>
  );
}
