/*
 * Checks what inserting and deleting rows or columns does to the parts of a workbook that name
 * cells. Small workbooks are built from XML strings, edited through `SheetEditor`, and written
 * back as text that is compared with the expected XML. The table of cases looks at one worksheet
 * alone, while the last test follows one deletion into drawings, notes, tables, names and a second
 * sheet. Comparisons are by exact text, so attribute order and the white space between elements
 * count too.
 */
import { expect, test } from 'vitest';
import { SheetEditor } from '../edit';
import { relationships, workbookOf, writtenXml } from '../test-file';
import type { Workbook } from '../workbook';

/**
 * Drops the first line of the written text, so that comparisons start at the root element.
 */
const part = (workbook: Workbook, name: string) =>
  writtenXml(workbook.archive.xml(name)!).replace(/^.*\n/, '');

/** The worksheet after an edit, without its rows. */
function edited(inside: string, edit: (editor: SheetEditor) => void): string {
  // With no rows in the sheet, row 5 has nothing to copy, so the results show the shifting alone.
  const workbook = workbookOf([`<sheetData/>${inside}`]);
  edit(new SheetEditor(workbook, 'Sheet1'));
  // The patterns match only a root without attributes and an empty `sheetData`; anything else
  // would stay in the result.
  return part(workbook, 'xl/sheet1.xml').replace(/^<worksheet>|<sheetData\/>|<\/worksheet>$/g, '');
}

/**
 * Rows from 6 on move down by 2, so A9 becomes A11. Ranges that end on row 5 grow, A2:A5 to A2:A7,
 * except merged ones.
 */
const insertBelow5 = (editor: SheetEditor) => editor.insertRows({ row: 5, count: 2 });
/**
 * Rows from 8 on move up by 3: an A6 in an expected text is the former A9, not the deleted A6.
 */
const delete5To7 = (editor: SheetEditor) => editor.deleteRows({ row: 5, count: 3 });
/**
 * Column C becomes B. A filter on A1:D9 counts its columns from 0, so `colId` 1 (B) goes and 3 (D)
 * becomes 2.
 */
const deleteColumnB = (editor: SheetEditor) => editor.deleteColumns({ column: 2 });

// Each case holds a name, the edit, and the XML before and after it. The merged A4:A6 vanishes
// because only A4 is left of it, and the hyperlinks vanish with their only entry. Of the page
// breaks, 5 stays and 8 moves onto it, so one of the two is dropped and the manual count falls to
// 1.
test.each<[string, (editor: SheetEditor) => void, string, string]>([
  [
    'rules and merged ranges',
    insertBelow5,
    `<mergeCells count="2"><mergeCell ref="A2:A5"/><mergeCell ref="A9:B9"/></mergeCells>
      <conditionalFormatting sqref="A2:A5 C2:C4 D5"><cfRule><formula>A2&gt;A$9</formula></cfRule></conditionalFormatting>`,
    `<mergeCells count="2"><mergeCell ref="A2:A5"/><mergeCell ref="A11:B11"/></mergeCells>
      <conditionalFormatting sqref="A2:A7 C2:C4 D5:D7"><cfRule><formula>A2&gt;A$11</formula></cfRule></conditionalFormatting>`,
  ],
  [
    'lists that lose entries, or all of them',
    delete5To7,
    `<mergeCells count="2"><mergeCell ref="A4:A6"/><mergeCell ref="B3:C5"/></mergeCells><hyperlinks><hyperlink ref="B6"/></hyperlinks>
      <dataValidations count="2"><dataValidation sqref="A5:B7"/><dataValidation sqref="A6 A9"/></dataValidations>`,
    `<mergeCells count="1"><mergeCell ref="B3:C4"/></mergeCells>
      <dataValidations count="1"><dataValidation sqref="A6"/></dataValidations>`,
  ],
  [
    'what is selected, with the rest of the view',
    delete5To7,
    '<sheetViews><sheetView showGridLines="0"><selection activeCell="B6" activeCellId="1" sqref="A1 B6"/></sheetView></sheetViews>',
    '<sheetViews><sheetView showGridLines="0"><selection activeCell="A1" sqref="A1"/></sheetView></sheetViews>',
  ],
  [
    'page breaks, of which no two stand at one place',
    delete5To7,
    '<rowBreaks count="3" manualBreakCount="2"><brk id="5" man="1"/><brk id="8" man="1"/><brk id="9"/></rowBreaks>',
    '<rowBreaks count="2" manualBreakCount="1"><brk id="5" man="1"/><brk id="6"/></rowBreaks>',
  ],
  [
    'the columns of a filter',
    deleteColumnB,
    '<autoFilter ref="A1:D9"><filterColumn colId="1"/><filterColumn colId="3"/></autoFilter>',
    '<autoFilter ref="A1:C9"><filterColumn colId="2"/></autoFilter>',
  ],
  [
    'lists to choose from that extensions hold',
    insertBelow5,
    '<extLst><x:dataValidation><x:formula1><xm:f>Sheet1!$A$5:$A$9</xm:f></x:formula1><xm:sqref>B5 B8</xm:sqref></x:dataValidation></extLst>',
    '<extLst><x:dataValidation><x:formula1><xm:f>Sheet1!$A$5:$A$11</xm:f></x:formula1><xm:sqref>B5:B7 B10</xm:sqref></x:dataValidation></extLst>',
  ],
  [
    'small charts in cells, with their group when none is left',
    deleteColumnB,
    `<extLst><x:sparklineGroup><c/><x:sparklines><x:sparkline><xm:sqref>B2</xm:sqref></x:sparkline></x:sparklines></x:sparklineGroup>
      <x:sparklineGroup><c/><x:sparklines><x:sparkline><xm:sqref>B2</xm:sqref></x:sparkline><x:sparkline><xm:sqref>C2</xm:sqref></x:sparkline></x:sparklines></x:sparklineGroup></extLst>`,
    `<extLst>
      <x:sparklineGroup><c/><x:sparklines><x:sparkline><xm:sqref>B2</xm:sqref></x:sparkline></x:sparklines></x:sparklineGroup></extLst>`,
  ],
  [
    'columns and their widths',
    deleteColumnB,
    '<cols><col min="2" max="2" width="9"/><col min="3" max="16384" style="1"/></cols>',
    '<cols><col min="2" max="16384" style="1"/></cols>',
  ],
])('moves %s', (_, edit, before, after) => {
  expect(edited(before, edit)).toBe(after);
});

test('moves pictures, notes, tables, names and the formulas of other sheets', () => {
  // Notes count rows from 0: `note(5)` belongs to A6, which is deleted, and `note(8)` to A9.
  const note = (row: number) =>
    `<v:shape><x:ClientData ObjectType="Note"><x:Anchor>
      1, 15, ${row}, 10, 3, 15, ${row + 4}, 4</x:Anchor><x:Row>${row}</x:Row><x:Column>0</x:Column></x:ClientData></v:shape>`;
  // The table begins on row 9, below the deleted rows, or the deletion would be refused. The
  // relationship to `missing.xml` has no part behind it and must simply be passed over.
  const workbook = workbookOf(
    [
      '<sheetData/>',
      '<sheetData><row r="1"><c r="A1"><f>Sheet1!A9</f><v>1</v></c><c r="B1"><f>A9</f></c></row></sheetData>',
    ],
    {
      'xl/_rels/sheet1.xml.rels': relationships(
        ['drawing', 'drawing.xml'],
        ['vmlDrawing', 'notes.vml'],
        ['comments', 'comments.xml'],
        ['table', 'table.xml'],
        ['table', 'missing.xml'],
      ),
      'xl/drawing.xml':
        '<d><x:from><x:col>0</x:col><x:row>5</x:row></x:from><x:to><x:col>2</x:col><x:row>9</x:row></x:to></d>',
      'xl/notes.vml': `<xml>${note(5)}${note(8)}<v:textbox><br></v:textbox></xml>`,
      'xl/comments.xml':
        '<comments><authors/><commentList><comment ref="A6"/><comment ref="A9"/></commentList></comments>',
      'xl/table.xml': '<table ref="C9:D12"><autoFilter ref="C9:D11"/></table>',
    },
  );
  const names = workbook.root.children;
  // One name points at both sheets, so a single text shows that only the reference to Sheet1
  // moves.
  names.push({
    name: 'definedNames',
    attributes: {},
    children: [
      { name: 'definedName', attributes: { name: 'x' }, children: ['Sheet1!$A$1:$B$12,Sheet2!$A$9'] },
    ],
  });
  new SheetEditor(workbook, 'Sheet1').deleteRows({ row: 5, count: 3 });

  // The first corner stood on deleted row 6 (5 from 0) and lands on row 5, written as 4; the other
  // goes from 9 to 6.
  expect(part(workbook, 'xl/drawing.xml')).toBe(
    '<d><x:from><x:col>0</x:col><x:row>4</x:row></x:from><x:to><x:col>2</x:col><x:row>6</x:row></x:to></d>',
  );
  expect(part(workbook, 'xl/comments.xml')).toContain('<commentList><comment ref="A6"/></commentList>');
  // The surviving note now reads like `note(5)`, as 8 - 3 = 5. Its anchor is written anew from
  // trimmed numbers, which loses the leading line break.
  expect(part(workbook, 'xl/notes.vml')).toBe(
    `<xml>${note(5).replace('\n      1', '1')}<v:textbox><br/></v:textbox></xml>`,
  );
  expect(part(workbook, 'xl/table.xml')).toBe('<table ref="C6:D9"><autoFilter ref="C6:D8"/></table>');
  expect(part(workbook, 'xl/workbook.xml')).toContain('>Sheet1!$A$1:$B$9,Sheet2!$A$9<');
  // The unqualified A9 means Sheet2's own cell and stays.
  expect(part(workbook, 'xl/sheet2.xml')).toContain(
    '<c r="A1"><f>Sheet1!A6</f><v>1</v></c><c r="B1"><f>A9</f></c>',
  );
});
