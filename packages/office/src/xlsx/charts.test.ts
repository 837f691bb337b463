/*
 * Builds a small two-sheet workbook in memory, inserts rows through the editor, refreshes the
 * chart's stored values and reads the saved chart part back as text.
 */
import { expect, test } from 'vitest';
import { storeDrawnValues } from './charts';
import { SheetEditor } from './edit';
import { relationships, workbookOf } from './test-file';

/**
 * The series name has no cache, so only the categories and values have stored points to refresh.
 */
const CHART = `<c:chartSpace><c:ser>
  <c:tx><c:strRef><c:f>Sheet1!$B$4</c:f></c:strRef></c:tx>
  <c:cat><c:strRef><c:f>Sheet1!$A$4:$A$4</c:f><c:strCache><c:ptCount val="1"/></c:strCache></c:strRef></c:cat>
  <c:val><c:numRef><c:f>Sheet1!$B$4</c:f>
    <c:numCache><c:formatCode>0</c:formatCode><c:ptCount val="1"/><c:pt idx="0"><c:v>9</c:v></c:pt></c:numCache>
  </c:numRef></c:val>
</c:ser></c:chartSpace>`;

test('a chart on another sheet draws the rows that are added, and keeps their values', () => {
  const row = '<row r="4"><c r="A4" t="str"><v>Quý 1</v></c><c r="B4"><v>5</v></c></row>';
  const workbook = workbookOf([`<sheetData>${row}</sheetData>`, '<sheetData/>'], {
    'xl/_rels/sheet2.xml.rels': relationships(['drawing', 'drawing.xml']),
    'xl/drawing.xml': '<wsDr/>',
    'xl/_rels/drawing.xml.rels': relationships(['chart', 'chart.xml']),
    'xl/chart.xml': CHART,
  });
  // Row 4 keeps its place and the new rows are 5 and 6, so B5 stays empty when B6 gets its 7.
  new SheetEditor(workbook, 'Sheet1').insertRows({ row: 4, count: 2 });
  workbook.sheet('Sheet1')!.setNumber({ row: 6, column: 2 }, 7);
  storeDrawnValues(workbook);
  workbook.archive.save();
  const chart = new TextDecoder().decode(workbook.archive.bytes('xl/chart.xml'));
  expect(chart.match(/(?<=<c:f>)[^<]+/g)).toEqual(['Sheet1!$B$4', 'Sheet1!$A$4:$A$6', 'Sheet1!$B$4:$B$6']);
  // Three cells are counted, but the empty B5 gives no point, so the indexes go from 0 to 2.
  expect(chart).toContain(
    '<c:formatCode>0</c:formatCode><c:ptCount val="3"/><c:pt idx="0"><c:v>5</c:v></c:pt><c:pt idx="2"><c:v>7</c:v></c:pt>',
  );
});
