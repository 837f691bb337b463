import { MAX_CELL_LENGTH } from '@qor/core/limits';
import type { FillTarget, ParagraphLook } from '@qor/office/page-model';
import { type ComponentProps, type CSSProperties, type RefObject, useLayoutEffect, useState } from 'react';
import { uiTexts } from '../../texts/ui-texts';
import { classes } from '../../ui/classes';

/** In points. */
const MIN_WIDTH = 60;
const MIN_HEIGHT_PER_SIZE = 1.3;

/** Where a page lies in the scrolling column, in pixels, and the pixels of one of its points. */
interface PagePlace {
  left: number;
  top: number;
  scale: number;
}

function placeOf(paper: SVGSVGElement): PagePlace {
  const column = paper.parentElement!;
  const outer = column.getBoundingClientRect();
  const { left, top, width } = paper.getBoundingClientRect();
  return {
    left: left - outer.left + column.scrollLeft,
    top: top - outer.top + column.scrollTop,
    scale: width / paper.viewBox.baseVal.width,
  };
}

function styleOf({ rects }: FillTarget, look: ParagraphLook, { left, top, scale }: PagePlace): CSSProperties {
  const x = Math.min(...rects.map((rect) => rect.x));
  const y = Math.min(...rects.map((rect) => rect.y));
  const width = Math.max(...rects.map((rect) => rect.x + rect.width)) - x;
  const height = Math.max(...rects.map((rect) => rect.y + rect.height)) - y;
  return {
    left: left + (x - 1) * scale,
    top: top + (y - 1) * scale,
    width: (Math.max(MIN_WIDTH, width) + 2) * scale,
    minHeight: (Math.max(height, MIN_HEIGHT_PER_SIZE * look.size) + 4) * scale,
    fontFamily: `"${look.name.replaceAll('"', '')}", serif`,
    fontSize: look.size * scale,
    fontWeight: look.bold ? 700 : 400,
    fontStyle: look.italic ? 'italic' : 'normal',
    textAlign: look.align,
  };
}

interface InlineParagraphEditorProps extends ComponentProps<'textarea'> {
  ref: RefObject<HTMLTextAreaElement | null>;
  /** Of the focused paragraph. Without them nothing can be typed. */
  target: FillTarget | undefined;
  look: ParagraphLook | undefined;
  isOpen: boolean;
}

/**
 * The text area over the focused paragraph. It holds the focus also while it is closed, empty and unseen: an input
 * method composes only in a text field, so that is where the first letter of "đ" or "ệ" has to arrive. For the same
 * reason it lies in the column of pages and not in one of them, and stays one element wherever the selection goes.
 */
export function InlineParagraphEditor({ ref, target, look, isOpen, ...rest }: InlineParagraphEditorProps) {
  const [place, setPlace] = useState<PagePlace | null>(null);
  useLayoutEffect(() => {
    const column = ref.current!.parentElement!;
    const paper = target && column.querySelectorAll('svg.paper')[target.page];
    if (!(paper instanceof SVGSVGElement)) return;
    const measure = () => setPlace(placeOf(paper));
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(column);
    return () => observer.disconnect();
  }, [ref, target]);

  return (
    <textarea
      ref={ref}
      rows={1}
      tabIndex={-1}
      maxLength={MAX_CELL_LENGTH}
      readOnly={!target}
      spellCheck={false}
      aria-label={uiTexts.word.content}
      className={classes('word-editor', isOpen && 'word-editor--open')}
      style={target && look && place ? styleOf(target, look, place) : undefined}
      {...rest}
    />
  );
}
