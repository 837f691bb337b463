/*
 * Puts a Word file through random edits that a seed fixes, and looks for breakage that the schema
 * lets pass. A step reads the current bytes, draws an edit that suits the paragraphs and tables
 * found there, applies it and yields the result, from which the next step starts. All draws share
 * one state, so their order decides the chain. The damage check is separate: the chain does not
 * call it.
 */
import { BORDER_KINDS } from '@qor/core/editing';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { isNamed, localName, walk } from '../../xml';
import { listParagraphs, listTables } from '../characters';
import { openDocument } from '../document';
import { throughWrappers } from '../markup';
import { readGrid } from '../table-grid';
import { type DocumentEdit, editWord } from './edit';
import { blocksIn } from './editor';

/**
 * Texts that escaping, splitting or trimming could spoil: markup signs, a line break and a tab,
 * outer spaces around leading zeros, an emoji beside dots.
 */
const TEXTS = ['', 'Cộng hòa <&> "xã hội"', 'một\nhai\tba', ' 007 ', '😀 ........'];

/** What Word calls damaged although the schema allows it. */
export function damageOf(bytes: Uint8Array): string[] {
  const damage: string[] = [];
  walk(openDocument(bytes).body, (node) => {
    const kind = localName(node);
    // A cell without blocks has no last one, so it is reported as well.
    const last = kind === 'tc' || kind === 'txbxContent' ? blocksIn(node).at(-1) : undefined;
    if ((kind === 'tc' || kind === 'txbxContent') && !(last && isNamed(last, 'p')))
      damage.push(`${kind} ends in no paragraph`);
    if (kind === 'tr' && throughWrappers(node, 'tc').length === 0) damage.push('a row has no cell');
    if (kind === 'tbl' && throughWrappers(node, 'tr').length === 0) damage.push('a table has no row');
  });
  return damage;
}

/** `upTo(n)` is a whole number from 1 to n. */
function randomEdit(bytes: Uint8Array, upTo: (most: number) => number): DocumentEdit {
  const oneOf = <T>(values: readonly T[]) => values[upTo(values.length) - 1]!;
  const { body } = openDocument(bytes);
  const paragraph = upTo(listParagraphs(body).length);
  // One to three in a row, perhaps past the end: from paragraph 4 of 4 they can be 4, 5, 6.
  const paragraphs = Array.from({ length: upTo(3) }, (_, index) => paragraph + index);
  const flag = upTo(2) === 1;
  // Building the list also draws for edits that are not chosen, so another entry changes what a
  // seed leads to.
  const edits: DocumentEdit[] = [
    { kind: 'setText', paragraph, value: oneOf(TEXTS) },
    { kind: 'clear', paragraphs },
    {
      kind: 'format',
      paragraphs,
      font: { name: 'Arial', size: upTo(30), bold: flag, underline: flag, color: 'C00000' },
    },
    { kind: 'format', paragraphs, font: { italic: flag }, align: 'justify' },
    { kind: 'insertParagraph', paragraph, isBefore: flag },
    { kind: 'deleteParagraphs', paragraphs },
    { kind: 'page', orientation: flag ? 'landscape' : 'portrait' },
    { kind: 'insertTable', paragraph, rows: upTo(5), columns: upTo(5) },
  ];
  const tables = listTables(body);
  if (tables.length === 0) return oneOf(edits);

  const table = upTo(tables.length);
  const grid = readGrid(tables[table - 1]!);
  const [row, column, count] = [upTo(grid.rows.length), upTo(grid.columns.length), upTo(2)];
  const range = {
    table,
    from: { row, column },
    to: { row: row + upTo(3) - 1, column: column + upTo(2) - 1 },
  };
  // Merging stands here three times among 20 entries, which makes it likelier than the others.
  return oneOf<DocumentEdit>([
    ...edits,
    { kind: 'deleteTable', table },
    { kind: 'insertRows', table, row, count, isAbove: flag },
    { kind: 'deleteRows', table, row, count },
    { kind: 'insertColumns', table, column, count, isBefore: flag },
    { kind: 'deleteColumns', table, column, count },
    { kind: 'resize', table, axis: flag ? 'row' : 'column', from: 1, to: count, size: 3 + upTo(100) },
    ...Array<DocumentEdit>(3).fill({ kind: 'merge', ...range }),
    { kind: 'unmerge', ...range },
    {
      kind: 'formatCells',
      ...range,
      fill: flag ? 'FFFF00' : null,
      border: oneOf(BORDER_KINDS),
      vertical: 'center',
    },
    { kind: 'paste', table, row, column, rows: [TEXTS.slice(0, count), [oneOf(TEXTS)]] },
  ]);
}

/** Tries `length` random edits, the same ones for the same seed, and yields the file after each that is not refused. */
export function* editChain(
  file: Uint8Array,
  seed: number,
  length: number,
): Generator<[Uint8Array, DocumentEdit]> {
  let state = seed;
  const upTo = (most: number) => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    // The quotient stays below 1, so the answer stays within 1 to `most`: a state of 2 ** 31 with
    // `most` 5 gives 1 + floor(2.5) = 3.
    return 1 + Math.floor((state / 2 ** 32) * most);
  };
  let bytes = file;
  for (let step = 0; step < length; step += 1) {
    const edit = randomEdit(bytes, upTo);
    try {
      bytes = editWord(bytes, edit).bytes;
    } catch (error) {
      // A refused edit leaves `bytes` as it was but uses up its step, so fewer than `length` files
      // may come out.
      if (error instanceof DomainError && error.code === ErrorCode.SHEET_EDIT) continue;
      throw error;
    }
    yield [bytes, edit];
  }
}
