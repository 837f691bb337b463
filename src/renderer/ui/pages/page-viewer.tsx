import { PIXELS_PER_POINT } from '@qor/core/units';
import type { RenderedPage } from '@qor/office/page-model';
import { type ComponentProps, type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react';
import './pages.css';
import { uiTexts } from '../../texts/ui-texts';
import { classes } from '../classes';
import { IconButton } from '../icon-button';
import { Select } from '../inputs';
import { type PageImages, PageSvg } from './page-svg';

const ZOOM_LEVELS = Object.freeze([50, 75, 100, 125, 150, 200]);
const FIT_MODES = Object.freeze(['page', 'width'] as const);
const MAX_FITTED_PIXELS_PER_POINT = 1.5;
/** What the fit modes keep free of the page, in pixels. */
const FIT_MARGIN = 50;
/** A page is drawn while it is less than one view away, whichever of the boxes around it scrolls. */
const NEAR_THE_VIEW = Object.freeze({ rootMargin: '100%', scrollMargin: '100%' });
/** Pixels kept between a mark that is brought into view and the edge. */
const MARK_MARGIN = 16;

/** A percentage, or the whole page or its width fitted to the view. */
type Zoom = number | (typeof FIT_MODES)[number];

/** What a caller lays over the page of that index, in the page's points. A costly one waits for `isNear`. */
type Overlay = (index: number, isNear: boolean) => ReactNode;

export interface PageViewerItem {
  page: RenderedPage;
  /** In the whole result, of which a viewer may show a part. */
  index: number;
  title?: string | null;
}

/** All pages of a result, each under the name of its sheet. */
export function viewerItems(pages: readonly RenderedPage[]): PageViewerItem[] {
  return pages.map((page, index) => ({ page, index, title: page.sheet }));
}

interface PaperProps {
  page: RenderedPage;
  images: PageImages;
  /** From 0, among `count` pages. */
  position: number;
  count: number;
  /** A CSS length. */
  width: string;
  children(isNear: boolean): ReactNode;
}

/**
 * A page on white. Far from the view it keeps its room and its overlay, which callers scroll to, but not its items:
 * a long file costs what a short one does.
 */
function Paper({ page, images, position, count, width, children }: PaperProps) {
  const element = useRef<SVGSVGElement>(null);
  const [isNear, setIsNear] = useState(position === 0);
  useEffect(() => {
    const observer = new IntersectionObserver(
      (changes) => setIsNear(changes.at(-1)!.isIntersecting),
      NEAR_THE_VIEW,
    );
    observer.observe(element.current!);
    return () => observer.disconnect();
  }, []);
  return (
    <PageSvg
      ref={element}
      page={isNear ? page : { ...page, items: [] }}
      images={images}
      label={uiTexts.pages.page(position + 1, count)}
      className="paper"
      style={{ width }}
    >
      {children(isNear)}
    </PageSvg>
  );
}

interface PageColumnProps extends ComponentProps<'section'> {
  pages: readonly RenderedPage[];
  images: PageImages;
  overlay?: Overlay;
}

/** The pages under each other, as wide as the column lets them be. The caller's class limits its height. */
export function PageColumn({ pages, images, overlay, className, children, ...rest }: PageColumnProps) {
  return (
    <section
      aria-label={uiTexts.pages.pages}
      // biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it
      tabIndex={0}
      className={classes('page-column', className)}
      {...rest}
    >
      {pages.map((page, index) => (
        <Paper
          // biome-ignore lint/suspicious/noArrayIndexKey: a page is known by its number
          key={index}
          page={page}
          images={images}
          position={index}
          count={pages.length}
          width={`min(100%, ${page.width * MAX_FITTED_PIXELS_PER_POINT}px)`}
        >
          {(isNear) => overlay?.(index, isNear)}
        </Paper>
      ))}
      {children}
    </section>
  );
}

/** In units of the scrolling region, so that a resized window needs no script. */
function pageWidthCss({ width, height }: RenderedPage, zoom: Zoom): string {
  if (typeof zoom === 'number') return `${(width * PIXELS_PER_POINT * zoom) / 100}px`;
  const limit =
    zoom === 'page'
      ? `(100cqh - ${FIT_MARGIN}px) * ${width / height}`
      : `${width * MAX_FITTED_PIXELS_PER_POINT}px`;
  return `min(100cqw - ${FIT_MARGIN}px, ${limit})`;
}

function ZoomControl({ zoom, setZoom }: { zoom: Zoom; setZoom(zoom: Zoom): void }) {
  const texts = uiTexts.pages;
  const current = typeof zoom === 'number' ? zoom : 100;
  const smaller = ZOOM_LEVELS.findLast((level) => level < current);
  const larger = ZOOM_LEVELS.find((level) => level > current);
  return (
    <fieldset aria-label={texts.zoom} className="page-viewer__zoom">
      <IconButton
        icon="zoom-out"
        label={texts.zoomOut}
        disabled={!smaller}
        onClick={() => setZoom(smaller!)}
      />
      <Select
        aria-label={texts.zoom}
        value={zoom}
        onChange={({ target }) =>
          setZoom(FIT_MODES.find((mode) => mode === target.value) ?? Number(target.value))
        }
      >
        {FIT_MODES.map((mode) => (
          <option key={mode} value={mode}>
            {texts.zooms[mode]}
          </option>
        ))}
        {ZOOM_LEVELS.map((level) => (
          <option key={level} value={level}>{`${level}%`}</option>
        ))}
      </Select>
      <IconButton icon="zoom-in" label={texts.zoomIn} disabled={!larger} onClick={() => setZoom(larger!)} />
    </fieldset>
  );
}

/** Notes what stands at the top of the region; the answer brings it back there after the pages changed their size. */
function markReadingPlace(region: HTMLElement): () => void {
  const { top } = region.getBoundingClientRect();
  const figure = [...region.querySelectorAll('figure')].find(
    (page) => page.getBoundingClientRect().bottom > top,
  );
  if (!figure) return () => {};
  const before = figure.getBoundingClientRect();
  const down = (top - before.top) / before.height;
  const across = (region.scrollLeft + region.clientWidth / 2) / region.scrollWidth;
  return () => {
    const after = figure.getBoundingClientRect();
    // The gap above a page doesn't grow with it.
    region.scrollTop += after.top + down * (down < 0 ? before.height : after.height) - top;
    region.scrollLeft = across * region.scrollWidth - region.clientWidth / 2;
  };
}

/**
 * Brings a mark into view by the least movement of the region alone. `scrollIntoView` would move the screen around it
 * too, away from the field in which the user is typing.
 */
function reveal(region: HTMLElement, mark: Element): void {
  const { left, top } = region.getBoundingClientRect();
  const box = mark.getBoundingClientRect();
  // What is larger than the view shows its beginning.
  const shift = (start: number, end: number, size: number) =>
    Math.min(start - MARK_MARGIN, Math.max(0, end + MARK_MARGIN - size));
  region.scrollBy(
    shift(box.left - left, box.right - left, region.clientWidth),
    shift(box.top - top, box.bottom - top, region.clientHeight),
  );
}

interface PageViewerProps {
  items: readonly PageViewerItem[];
  images: PageImages;
  overlay?: Overlay;
  /** The `data-mark` of an overlay element that is to be in view. */
  shown?: string | null;
  /** In the toolbar, behind the zoom. */
  actions?: ReactNode;
  start?: Zoom;
  className?: string;
}

/** Pages to read, with a zoom. It fills the height that a flex column or the caller's class gives it. */
export function PageViewer({
  items,
  images,
  overlay,
  shown,
  actions,
  start = 'width',
  className,
}: PageViewerProps) {
  const region = useRef<HTMLElement>(null);
  const returnToPlace = useRef<() => void>(null);
  const [zoom, setZoom] = useState(start);

  function changeZoom(next: Zoom): void {
    returnToPlace.current = markReadingPlace(region.current!);
    setZoom(next);
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: the zoom has changed the size of the pages
  useLayoutEffect(() => returnToPlace.current?.(), [zoom]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: other items put the mark elsewhere
  useEffect(() => {
    if (!shown) return;
    const mark = region.current!.querySelector(`[data-mark="${CSS.escape(shown)}"]`);
    if (mark) reveal(region.current!, mark);
  }, [shown, items]);

  return (
    <div className={classes('page-viewer', className)}>
      <div className="page-viewer__toolbar">
        <ZoomControl zoom={zoom} setZoom={changeZoom} />
        {actions}
      </div>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard scrolls it */}
      <section ref={region} aria-label={uiTexts.pages.pages} tabIndex={0} className="page-viewer__region">
        <div className={classes('page-viewer__pages', zoom === 'page' && 'page-viewer__pages--rows')}>
          {items.map(({ page, index, title }, position) => (
            <figure key={index}>
              {title && <figcaption className="page-viewer__caption one-line">{title}</figcaption>}
              <Paper
                page={page}
                images={images}
                position={position}
                count={items.length}
                width={pageWidthCss(page, zoom)}
              >
                {(isNear) => overlay?.(index, isNear)}
              </Paper>
            </figure>
          ))}
        </div>
      </section>
    </div>
  );
}
