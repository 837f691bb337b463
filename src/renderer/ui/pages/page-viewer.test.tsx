/*
 * Draws pages, sheets, the scrolling viewer and the warning line in a real browser, then compares
 * the SVG attributes, measured boxes and texts with numbers worked out by hand. Fonts, layout and
 * intersection have to be real here, since the expected values come from them. Generated pages
 * carry their own number as text, so the texts found in the document tell which pages have their
 * items drawn. What depends on an intersection observer arrives late and is polled for, while
 * plain geometry is read at once.
 */
import type { PageFont, PageItem, RenderedPage } from '@qor/office/page-model';
import type { ComponentProps } from 'react';
import { beforeEach, describe, expect, it } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import '../base.css';
import { PageSvg, SheetSvg } from './page-svg';
import { PageColumn, PageViewer, viewerItems } from './page-viewer';
import { RenderWarnings } from './render-warnings';

const FONT: PageFont = {
  name: 'Arial',
  size: 10,
  bold: false,
  italic: false,
  underline: false,
  strike: false,
  color: '000000',
  vertical: null,
  spacing: 0,
};
const A4 = { width: 595.28, height: 841.89 };
/**
 * The text counts from 1 and the index from 0: the page at index 40 reads "số 41".
 */
const pagesOf = (count: number): RenderedPage[] =>
  Array.from({ length: count }, (_, index) => ({
    ...A4,
    items: [{ type: 'text', x: 50, y: 400, text: `số ${index + 1}`, width: 0, font: FONT }],
  }));

const drawnTexts = () => [...document.querySelectorAll('text')].map(({ textContent }) => textContent);
const region = () => page.getByRole('region', { name: 'Các trang' }).element();
/**
 * Without `exact` a name matches as a substring, and "Trang 1 / 1" would also find "Trang 1 / 10".
 */
const paper = (name: string) => page.getByRole('img', { name, exact: true }).element();

beforeEach(() => page.viewport(1100, 900));

describe('a page', () => {
  const box = { x: 10, y: 20, width: 60, height: 30 };
  const line = { type: 'line', x1: 0, y1: 9, x2: 5, y2: 9, color: 'FF0000', width: 3 } as const;

  // The radius is a sixth of the shorter side, 30 / 6 = 5. The double line at 9 with width 3
  // becomes two lines at 9 - 3 and 9 + 3, each 1.5 thick. The crop leaves half of each direction,
  // so the whole picture is 60 / 0.5 = 120 by 30 / 0.5 = 60 and starts at -0.25 * 120 = -30.
  it.each<[string, PageItem, string, Record<string, string>[]]>([
    [
      'a colour that is none, in black',
      { type: 'rect', ...box, fill: 'url(#a)', stroke: null, geometry: 'roundRect' },
      'rect',
      [{ fill: '#000000', stroke: 'none', rx: '5' }],
    ],
    [
      'a double line',
      { ...line, dash: null, isDouble: true },
      'line',
      [
        { y1: '6', 'stroke-width': '1.5' },
        { y1: '12', 'stroke-linecap': 'square' },
      ],
    ],
    [
      'a cropped picture',
      {
        type: 'image',
        ...box,
        image: 'i1',
        crop: { left: 0.25, top: 0, right: 0.25, bottom: 0.5 },
        isBehind: false,
      },
      'svg svg image',
      [{ x: '-30', width: '120', height: '60' }],
    ],
  ])('draws %s', async (_name, item, selector, attributes) => {
    await render(<PageSvg page={{ ...A4, items: [item] }} images={{}} />);
    const drawn = [...document.querySelectorAll(selector)].map((element) =>
      Object.fromEntries([...element.attributes].map(({ name, value }) => [name, value])),
    );
    // Compares only the attributes listed, but the number of elements has to agree: a third line
    // would fail.
    expect(drawn).toMatchObject(attributes);
  });

  it('makes a text as wide as it was measured, and keeps its spaces', async () => {
    const item: PageItem = { type: 'text', x: 10, y: 20, text: 'a   b', width: 200, font: FONT };
    await render(<PageSvg page={{ ...A4, items: [item] }} images={{}} {...A4} />);
    const text = document.querySelector('text')!;
    expect(text.getNumberOfChars()).toBe(5);
    // The last character ends at 10 + 200 = 210, whatever width the font itself would give the
    // text.
    expect(text.getEndPositionOfChar(4).x).toBeCloseTo(210, 0);
  });

  it('draws the words of a justified line as one text, each at its own place', async () => {
    const words = ['Bên ', 'B ', 'có ', 'trách ', 'nhiệm'];
    // What is added after each word. The step from 4 to 9 is where one text ends and the next
    // begins; the last gap is never added to a place.
    const gaps = [4, 4, 9, 9, 0];
    const itemOf = (text: string, x = 0, width = 0): PageItem => ({
      type: 'text',
      x,
      y: 20,
      text,
      width,
      font: FONT,
    });
    const drawing = (items: PageItem[]) => <PageSvg page={{ ...A4, items }} images={{}} {...A4} />;
    const texts = () => [...document.querySelectorAll('text')];
    const { rerender } = await render(drawing(words.map((word) => itemOf(`${word}  `))));
    // Leaves out the two spaces appended for measuring, so a width covers the word and the single
    // space it may end in.
    const widths = texts().map((text) => text.getSubStringLength(0, text.getNumberOfChars() - 2));
    // Each word starts at 10 plus the widths and gaps of the words before it.
    const lefts = words.map((_, at) => widths.slice(0, at).reduce((x, width, n) => x + width + gaps[n]!, 10));

    await rerender(drawing(words.map((word, at) => itemOf(word, lefts[at], widths[at]))));
    expect(drawnTexts()).toEqual(['Bên B có ', 'trách nhiệm']);
    // The places must come from word spacing alone, with no glyphs stretched.
    expect(document.querySelector('[textLength]')).toBeNull();
    const drawnLefts = texts().flatMap((text) =>
      Array.from(text.textContent.matchAll(/\S+/g), ({ index }) => text.getStartPositionOfChar(index).x),
    );
    expect(drawnLefts).toEqual(lefts.map((left) => expect.closeTo(left, 0)));
  });

  it('lies turned on its sheet with its top edge to the right', async () => {
    const corner: PageItem = {
      type: 'rect',
      x: 0,
      y: 0,
      width: 40,
      height: 20,
      fill: null,
      stroke: null,
      geometry: 'rect',
    };
    // The turned page is 200 * 0.5 = 100 wide, so its top edge lies at 5 + 100 = 105. The corner's
    // width of 40 now runs downwards, as a height of 20 from 7.
    const placed = {
      page: { width: 400, height: 200, items: [corner] },
      sheet: { width: 150, height: 250 },
      placement: { x: 5, y: 7, scale: 0.5, isTurned: true, isCut: false },
    };
    await render(<SheetSvg item={placed} images={{}} {...placed.sheet} display="block" />);
    expect(document.querySelector('rect')!.getBoundingClientRect()).toMatchObject({
      right: 105,
      top: 7,
      height: 20,
    });
  });
});

describe('the viewer', () => {
  const show = (props: Omit<ComponentProps<typeof PageViewer>, 'images'>, width = 900) =>
    render(
      <div style={{ display: 'flex', flexDirection: 'column', width, height: 744 }}>
        <PageViewer images={{}} {...props} />
      </div>,
    );

  it('fits the width or the page, and steps through the levels from there', async () => {
    await show({ items: viewerItems(pagesOf(1)) }, 1000);
    const width = () => paper('Trang 1 / 1').getBoundingClientRect().width;
    // The view would allow 1000 - 50 = 950, but the limit of 1.5 pixels per point is lower: 595.28
    // * 1.5 = 892.92.
    expect(width()).toBeCloseTo(892.92, 0);
    await page.getByRole('combobox').selectOptions('Vừa cả trang');
    expect(width()).toBeCloseTo(459.6, 0);
    await page.getByRole('button', { name: 'Thu nhỏ' }).click();
    // A fit mode counts as 100% when stepping, so the next level down is 75, even though that is
    // wider than the fitted page was.
    expect(width()).toBeCloseTo(793.7 * 0.75, 0);
    await page.getByRole('button', { name: 'Thu nhỏ' }).click();
    await expect.element(page.getByRole('button', { name: 'Thu nhỏ' })).toBeDisabled();
  });

  it('draws only the pages near the view, and keeps the place being read through a zoom', async () => {
    await show({ items: viewerItems(pagesOf(200)) });
    paper('Trang 120 / 200').scrollIntoView();
    await expect.poll(drawnTexts).toEqual(['số 119', 'số 120', 'số 121']);
    await page.getByRole('combobox').selectOptions('200%');
    // A precision of -1 allows a difference of just under 5 pixels.
    expect(paper('Trang 120 / 200').getBoundingClientRect().top).toBeCloseTo(
      region().getBoundingClientRect().top,
      -1,
    );
  });

  it('scrolls to a mark on a page that is not drawn yet, in a part of a result', async () => {
    const overlay = (index: number) => <rect data-mark={`"${index}:0`} y={400} width={9} height={9} />;
    // Without its first ten pages the viewer has 40, and index 40 stands at position 30, named
    // "Trang 31 / 40". The quote in the mark breaks the selector unless it is escaped.
    await show({ items: viewerItems(pagesOf(50)).slice(10), overlay, shown: '"40:0' });
    await expect.element(paper('Trang 31 / 40').querySelector('rect')!).toBeInViewport();
    await expect.poll(drawnTexts).toContain('số 41');
  });

  it('is as sparing in a column that scrolls with the window', async () => {
    await render(<PageColumn pages={pagesOf(200)} images={{}} />);
    await expect.poll(drawnTexts).toEqual(['số 1', 'số 2']);
  });
});

it('says in one line what the pages lack', async () => {
  const { container } = await render(
    <RenderWarnings
      rendered={{ warnings: ['charts', 'missingFonts', 'pageBorders'], missingFonts: ['.VnTime', 'VNI'] }}
    />,
  );
  expect(container.textContent).toBe(
    'Bản xem và bản in chưa có: biểu đồ; viền trang. Phông không có trên máy này: .VnTime, VNI',
  );
});

it('names the rows that went and the rows and the texts that are left of an earlier report', async () => {
  const warningPlaces = {
    listClearedLines: ['7–8'],
    listOldLines: ['9–11, 14'],
    otherPeriod: ['THÁNG 11', 'Kỳ: 11/2026'],
  };
  const rendered = {
    warnings: ['listClearedLines', 'listOldLines', 'otherPeriod'] as const,
    warningPlaces,
    missingFonts: [],
  };
  // The copy turns the readonly tuple into a mutable array and keeps its literal types.
  const { container } = await render(
    <RenderWarnings rendered={{ ...rendered, warnings: [...rendered.warnings] }} />,
  );
  expect(container.textContent).toMatch(
    /: dòng 9–11, 14; .*: “THÁNG 11”, “Kỳ: 11\/2026”\. Đã bỏ các dòng 7–8 của kỳ trước\. $/,
  );
});
