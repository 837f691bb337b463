/*
 * Times how Word files become pages: contracts of two sizes, the encoding of a rendered 100-page
 * contract as a message, and one table of 3,000 rows. Encoding is timed on pages rendered
 * beforehand, so that figure leaves rendering out.
 */
import { renderWord } from '@qor/office/docx/render';
import { renderFile } from '@qor/office/render-file';
import { createSystemFontMetrics } from '../src/main/office/system-fonts';
import { encodeMessage } from '../src/shared/messages';
import { contract, paymentList } from './office/contract';
import { type Report, reportPaging, typical } from './office/typical';

const RUNS = 7;
const TABLE_ROWS = 3000;

export async function run(report: Report): Promise<void> {
  const prepare = (size: number) => {
    const bytes = contract(size);
    return () => renderWord(bytes, { metrics: createSystemFontMetrics() });
  };
  reportPaging(report, 'a Word file', prepare, { short: 3, long: 100, runs: RUNS });

  const pages = renderWord(contract(100), { metrics: createSystemFontMetrics() });
  report(
    '100 pages written as an answer',
    typical(() => encodeMessage(pages), RUNS),
    'ms',
  );
  report('the size of that answer', encodeMessage(pages).length / 1e6, 'MB');

  const list = paymentList(TABLE_ROWS);
  const view = () => renderFile(list, 'Bảng kê.docx', { metrics: createSystemFontMetrics() })!;
  // The label calls view once, outside the timing, to learn the number of pages.
  report(`one table becomes ${view().pages.length} pages`, typical(view, RUNS), 'ms');
}
