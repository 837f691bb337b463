import { HEX_COLOR } from '@qor/core/hex-colors';
import type { ImageItem, LineItem, PageItem, PathItem, RectItem, RenderedPage } from '@qor/office/page-model';
import { type ComponentProps, memo, type ReactNode, useEffect, useState } from 'react';
import './pages.css';
import type { PlacedPage } from '../../client/placed-page';
import { classes } from '../classes';
import { fontFamilyOf, joinWords, needsStretching, type TextRun } from './text-runs';

/** Makes a costly picture when it is first needed, and answers its address. With a signal, only unless that aborts first. */
export type LazyPicture = (signal?: AbortSignal) => Promise<string>;

/** Addresses of pictures, by the id that the items name. */
export type PageImages = Readonly<Record<string, string | LazyPicture>>;

/** In shares of the font's size; the places are measured down from the baseline. */
const UNDERLINE_AT = 0.11;
const STRIKE_AT = -0.27;
const RULE_WIDTH = 0.05;
const DASH_PATTERNS = Object.freeze({ dash: '4 3', dot: '1 2' });
/** The least share of a picture that a crop leaves. */
const MIN_UNCROPPED = 0.01;
const MIN_AREA_POINTS = 4;
const INK = Object.freeze({ mixBlendMode: 'multiply' });

/** Colours come from other people's files: whatever is not six hexadecimal digits is black. */
function pageColor(value: string | null | undefined): string {
  return value && HEX_COLOR.test(value) ? `#${value}` : '#000000';
}

function paintOf({ fill, opacity, stroke }: RectItem | PathItem) {
  return {
    fill: fill ? pageColor(fill) : 'none',
    fillOpacity: opacity,
    stroke: stroke ? pageColor(stroke.color) : 'none',
    strokeWidth: stroke?.points,
    strokeDasharray: stroke?.isDashed ? DASH_PATTERNS.dash : undefined,
  };
}

function PageText({ item }: { item: TextRun }) {
  const { x, y, text, width, font, wordSpacing, isStretched } = item;
  const color = pageColor(font.color);
  const rule = (at: number) => {
    const height = y + at * font.size;
    return (
      <line
        x1={x}
        y1={height}
        x2={x + width}
        y2={height}
        stroke={color}
        strokeWidth={RULE_WIDTH * font.size}
      />
    );
  };
  return (
    <>
      <text
        x={x}
        y={y}
        fontFamily={fontFamilyOf(font)}
        fontSize={font.size}
        fontWeight={font.bold ? 700 : 400}
        fontStyle={font.italic ? 'italic' : 'normal'}
        fill={color}
        wordSpacing={wordSpacing}
        // The layout measured the text; a font that draws it wider or narrower must not move its neighbours.
        textLength={needsStretching(item) ? width : undefined}
        lengthAdjust={isStretched ? 'spacingAndGlyphs' : undefined}
      >
        {text}
      </text>
      {font.underline && rule(UNDERLINE_AT)}
      {font.strike && rule(STRIKE_AT)}
    </>
  );
}

function PageShape({ item }: { item: RectItem }) {
  const { x, y, width, height, geometry } = item;
  if (geometry === 'ellipse') {
    return (
      <ellipse cx={x + width / 2} cy={y + height / 2} rx={width / 2} ry={height / 2} {...paintOf(item)} />
    );
  }
  const radius = geometry === 'roundRect' ? Math.min(width, height) / 6 : 0;
  // Smoothed edges would show as seams between the filled cells of a table; a thin rule needs them to show at all.
  const isArea =
    geometry === 'rect' && !item.stroke && !item.turn && Math.min(width, height) >= MIN_AREA_POINTS;
  const edges = isArea ? 'crispEdges' : undefined;
  return (
    <rect x={x} y={y} width={width} height={height} rx={radius} shapeRendering={edges} {...paintOf(item)} />
  );
}

function PageLine({ item: { x1, y1, x2, y2, color, width, dash, isDouble } }: { item: LineItem }) {
  const line = (shift: number, strokeWidth: number) => {
    const [dx, dy] = y1 === y2 ? [0, shift] : [shift, 0];
    return (
      <line
        x1={x1 + dx}
        y1={y1 + dy}
        x2={x2 + dx}
        y2={y2 + dy}
        stroke={pageColor(color)}
        strokeWidth={strokeWidth}
        strokeDasharray={dash ? DASH_PATTERNS[dash] : undefined}
        strokeLinecap={dash ? 'butt' : 'square'}
      />
    );
  };
  if (!isDouble) return line(0, width);
  return (
    <>
      {line(-width, width / 2)}
      {line(width, width / 2)}
    </>
  );
}

function PagePath({ item }: { item: PathItem }) {
  return <path d={item.d} {...paintOf(item)} />;
}

function useAddress(picture: PageImages[string] | undefined): string | undefined {
  const [made, setMade] = useState<{ picture: LazyPicture; address: string }>();
  useEffect(() => {
    if (typeof picture !== 'function') return;
    const wanted = new AbortController();
    // Whoever makes the picture reports its failure.
    picture(wanted.signal).then(
      (address) => wanted.signal.aborted || setMade({ picture, address }),
      () => {},
    );
    return () => wanted.abort();
  }, [picture]);
  if (typeof picture !== 'function') return picture;
  return made?.picture === picture ? made.address : undefined;
}

function PageImage({ item, images }: { item: ImageItem; images: PageImages }) {
  const { x, y, width, height, crop, opacity, isInk } = item;
  const href = useAddress(images[item.image]);
  const place = { x, y, width, height, opacity, style: isInk ? INK : undefined };
  if (!crop) {
    const fitting = item.isContained ? 'xMidYMin meet' : 'none';
    return <image href={href} {...place} preserveAspectRatio={fitting} />;
  }
  const wholeWidth = width / Math.max(MIN_UNCROPPED, 1 - crop.left - crop.right);
  const wholeHeight = height / Math.max(MIN_UNCROPPED, 1 - crop.top - crop.bottom);
  return (
    // biome-ignore lint/a11y/noSvgWithoutTitle: it only clips the picture, inside a drawing that has a name
    <svg {...place}>
      <image
        href={href}
        x={-crop.left * wholeWidth}
        y={-crop.top * wholeHeight}
        width={wholeWidth}
        height={wholeHeight}
        preserveAspectRatio="none"
      />
    </svg>
  );
}

type Drawer<Item> = (props: { item: Item; images: PageImages }) => ReactNode;

const PAGE_ITEM_DRAWERS: { [Item in PageItem as Item['type']]: Drawer<Item> } = {
  path: PagePath,
  text: PageText,
  rect: PageShape,
  line: PageLine,
  image: PageImage,
};

/** Apart from the overlays, so that moving a selection over a page doesn't draw its thousands of items again. */
const PageItems = memo(function PageItems({
  items,
  images,
}: {
  items: readonly PageItem[];
  images: PageImages;
}) {
  // biome-ignore lint/suspicious/noArrayIndexKey: an item has no identity but its place in the drawing order
  return joinWords(items).map((item, index) => <DrawnItem key={index} item={item} images={images} />);
});

/** A preview that follows typing comes back with nearly all of its items unchanged. */
const DrawnItem = memo(function DrawnItem({ item, images }: { item: PageItem; images: PageImages }) {
  const Item = PAGE_ITEM_DRAWERS[item.type] as Drawer<PageItem>;
  const drawn = <Item item={item} images={images} />;
  return item.turn ? (
    <g transform={`rotate(${item.turn.angle} ${item.turn.x} ${item.turn.y})`}>{drawn}</g>
  ) : (
    drawn
  );
});

interface PageSvgProps extends ComponentProps<'svg'> {
  page: RenderedPage;
  images: PageImages;
  /** Without one the page is no picture to screen readers, and a saved PDF tells them its text. */
  label?: string;
}

/** One page as a drawing in points. The children lie over it, in the same coordinates. */
export function PageSvg({ page, images, label, className, children, ...rest }: PageSvgProps) {
  return (
    <svg
      viewBox={`0 0 ${page.width} ${page.height}`}
      role={label && 'img'}
      aria-label={label}
      className={classes('page-svg', className)}
      {...rest}
    >
      <PageItems items={page.items} images={images} />
      {children}
    </svg>
  );
}

interface SheetSvgProps extends ComponentProps<'svg'> {
  item: PlacedPage;
  images: PageImages;
  label?: string;
}

/** A sheet of paper with its page on it. The children lie over it, in the sheet's coordinates. */
export function SheetSvg({
  item: { page, sheet, placement },
  images,
  label,
  children,
  ...rest
}: SheetSvgProps) {
  const { x, y, scale, isTurned } = placement;
  const turn = isTurned ? ` translate(${page.height * scale} 0) rotate(90)` : '';
  return (
    <svg viewBox={`0 0 ${sheet.width} ${sheet.height}`} role={label && 'img'} aria-label={label} {...rest}>
      <g transform={`translate(${x} ${y})${turn} scale(${scale})`}>
        <PageSvg page={page} images={images} width={page.width} height={page.height} />
      </g>
      {children}
    </svg>
  );
}
