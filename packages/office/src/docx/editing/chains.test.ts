/*
 * Runs chains of random edits on one awkward form and checks the file for damage after each edit.
 * The last file of a chain must also pass a format validation and render to at least one page.
 */
import validate from '@ooxml-tools/validate';
import { expect, it } from 'vitest';
import { createFontMetrics } from '../../font-metrics';
import { renderWord } from '../render';
import { cell, docxOf, paragraph, row, table } from '../test-file';
import { damageOf, editChain } from './test-chains';

const controlled = (content: string) => `<w:sdt><w:sdtContent>${content}</w:sdtContent></w:sdt>`;
const NESTED = table([900], [row([cell('inner')])]);
/**
 * Brings together merges in both directions, a nested table, content controls around a cell, a
 * table and a row, skipped grid columns, and a section break.
 */
const FORM = docxOf(
  paragraph('Biên bản ........', '<w:rPr><w:ins w:id="1" w:author="An"/></w:rPr>') +
    table(
      [2000, 2000, 2000],
      [
        row(
          [cell('a', '<w:vMerge w:val="restart"/>'), cell('b', '<w:gridSpan w:val="2"/>')],
          '<w:tblHeader/>',
        ),
        row([
          cell('', '<w:vMerge/>'),
          controlled(cell('c')),
          cell(paragraph() + controlled(NESTED) + paragraph()),
        ]),
        controlled(row([cell('d')], '<w:gridBefore w:val="1"/><w:gridAfter w:val="1"/>')),
      ],
    ) +
    paragraph('Ký tên', '<w:sectPr/>') +
    paragraph(),
);

it.each([1, 2, 3, 4, 5, 6])(
  'leaves a sound file after a chain of random edits (seed %i)',
  async (seed) => {
    const chain = [...editChain(FORM, seed, 60)];
    // Without this, a chain that ended early would pass with little tested.
    expect(chain.length).toBeGreaterThan(30);
    // The edit is the failure message, so a broken step can be told from the others.
    for (const [bytes, edit] of chain) expect(damageOf(bytes), JSON.stringify(edit)).toEqual([]);
    const [last] = chain.at(-1)!;
    expect(await validate(Uint8Array.from(last), 'docx')).toEqual([]);
    expect(renderWord(last, { metrics: createFontMetrics(() => null), isEditable: true }).pages).not.toEqual(
      [],
    );
  },
  120_000,
);
