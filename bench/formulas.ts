import { recalculate } from '@qor/office/formula/calculate';
import { formatNumber } from '@qor/office/formula/format';
import { Workbook } from '@qor/office/xlsx/workbook';
import { strToU8, zipSync } from 'fflate';

const ROWS = 20_000;
const TABLE_ROWS = 97;
const MONTHS = 10;
const SHOWN_NUMBERS = 100_000;
const RUNS = 5;

const OFFICE = 'http://schemas.openxmlformats.org';
const MAIN = `xmlns="${OFFICE}/spreadsheetml/2006/main"`;
const PACKAGE = `xmlns="${OFFICE}/package/2006`;
const RELATION = `${OFFICE}/officeDocument/2006/relationships`;

const value = (number: number) => `<c><v>${number}</v></c>`;
const formula = (text: string) => `<c><f>${text}</f></c>`;

/** A code, a quantity and a price, the figures of ten months, three formulas, and a price list beside them. */
function rowOf(row: number): string {
  const months = Array.from({ length: MONTHS }, (_, month) => value((row * (month + 3)) % 9));
  const sum = `SUM(D${row}:M${row})`;
  return `<row>${[
    value((row % TABLE_ROWS) + 1),
    value(row % 7),
    value((row % 11) + 0.5),
    ...months,
    formula(`B${row}*C${row}`),
    formula(`IF(${sum}&gt;40,${sum},0)`),
    formula(`VLOOKUP(A${row},Q$1:R$${TABLE_ROWS},2,0)`),
    ...(row <= TABLE_ROWS ? [value(row), value(row * 10)] : []),
  ].join('')}</row>`;
}

function workbookBytes(): Uint8Array {
  const rows = Array.from({ length: ROWS }, (_, index) => rowOf(index + 1)).join('');
  const relationship = (id: string, type: string, target: string) =>
    `<Relationship Id="${id}" Type="${RELATION}/${type}" Target="${target}"/>`;
  const relationships = (...entries: string[]) =>
    `<Relationships ${PACKAGE}/relationships">${entries.join('')}</Relationships>`;
  const parts = {
    '[Content_Types].xml': `<Types ${PACKAGE}/content-types"><Override PartName="/xl/workbook.xml" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml"/></Types>`,
    '_rels/.rels': relationships(relationship('r1', 'officeDocument', 'xl/workbook.xml')),
    'xl/workbook.xml': `<workbook ${MAIN} xmlns:r="${RELATION}"><sheets><sheet name="Sheet1" sheetId="1" r:id="r1"/></sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': relationships(
      relationship('r1', 'worksheet', 'worksheets/sheet1.xml'),
      relationship('r2', 'styles', 'styles.xml'),
    ),
    'xl/styles.xml': `<styleSheet ${MAIN}/>`,
    'xl/worksheets/sheet1.xml': `<worksheet ${MAIN}><sheetData>${rows}</sheetData></worksheet>`,
  };
  return zipSync(Object.fromEntries(Object.entries(parts).map(([name, xml]) => [name, strToU8(xml)])));
}

function median(times: number[]): number {
  return times.sort((a, b) => a - b)[Math.floor(times.length / 2)]!;
}

function timeOf(work: () => void): number {
  const start = performance.now();
  work();
  return performance.now() - start;
}

export async function run(report: (name: string, value: number, unit: string) => void): Promise<void> {
  const now = new Date(2026, 0, 15, 9);
  const bytes = workbookBytes();
  const times = Array.from({ length: RUNS }, () => {
    const workbook = Workbook.open(bytes);
    return timeOf(() => recalculate(workbook, { now }));
  });
  report('20,000 rows with 3 formulas each worked out', median(times), 'ms');

  const codes = ['#,##0.00', 'dd/mm/yyyy', '0%', 'General'];
  const shown = Array.from({ length: RUNS }, () =>
    timeOf(() => {
      for (let number = 0; number < SHOWN_NUMBERS; number += 1) {
        formatNumber(number * 1.37, codes[number % codes.length]!);
      }
    }),
  );
  report('100,000 numbers shown through their formats', median(shown), 'ms');
}
