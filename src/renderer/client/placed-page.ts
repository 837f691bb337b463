import type { RenderedPage } from '../../shared/records/pages';

/** A page on the sheet of paper that it is printed on; every length is in points. */
export interface PlacedPage {
  page: RenderedPage;
  sheet: { width: number; height: number };
  placement: {
    x: number;
    y: number;
    scale: number;
    /** A quarter turn clockwise. */
    isTurned: boolean;
    /** A part of the page lies outside the sheet. */
    isCut: boolean;
  };
}
