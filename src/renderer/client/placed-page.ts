import type { Placement, Size } from '@qor/core/printing';
import type { RenderedPage } from '@qor/office/page-model';

/** A page on the sheet of paper that it is printed on; every length is in points. */
export interface PlacedPage {
  page: RenderedPage;
  sheet: Size;
  placement: Placement;
}
