/*
 * Checks how stored template fields and sheet settings are read: places get their normal form,
 * omitted settings are filled in, older shapes are upgraded, and linked choice lists hand over
 * their items. The cases share two helpers for ids and stored fields, and each case changes only
 * the properties it is about.
 */
import { describe, expect, it } from 'vitest';
import { DEFAULT_TIME } from './moments';
import { sheetSetting, sheetSettingsSchema } from './sheet-settings';
import { fieldsSchema, newField, normalizeAddress, withChoiceLists } from './template-fields';

/**
 * The schema takes only UUIDs, so the number is padded to the last twelve digits: 1 ends in
 * 000000000001.
 */
const id = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`;
/**
 * Has just the properties for which the schema knows no default, so whatever else a parsed field
 * shows was filled in.
 */
const stored = (properties: object) => ({
  id: id(1),
  sheet: 'Đơn',
  cell: 'B5',
  type: 'text',
  label: 'Họ tên',
  isFixed: false,
  ...properties,
});

describe('the fields of a template', () => {
  it.each([
    [' b$5 ', 'B5'],
    ['p12', 'P12'],
    [' p12.3', 'P12.3'],
    ['p12.03', null],
    ['P0.1', null],
    ['P100000.1', null],
    ['A1:B2', null],
  ])('reads the place %j as %s', (place, address) => {
    expect(normalizeAddress(place)).toBe(address);
    // The same place must fare alike in the schema, whose error names the index of the field and
    // its key.
    const read = fieldsSchema.safeParse([stored({ cell: place })]);
    if (address) expect(read.data?.[0]?.cell).toBe(address);
    else expect(read.error?.issues[0]).toMatchObject({ message: 'Invalid place', path: [0, 'cell'] });
  });

  it('fills in what a stored field leaves out, and refuses what no field has', () => {
    // A cell of blanks is trimmed to '', which is valid and means that the field has no place yet.
    const [read] = fieldsSchema.parse([stored({ label: ' Họ tên ', cell: '  ' })]);
    expect(read).toEqual(newField({ id: id(1), sheet: 'Đơn', label: 'Họ tên' }));
    // Each field needs its own time object; a shared one would carry a change in one field over to
    // the others.
    expect(read?.time).not.toBe(DEFAULT_TIME);
    expect(fieldsSchema.safeParse([stored({ color: 'red' })]).success).toBe(false);
    // Eleven blanks and "B5" make 13 characters, one over MAX_PLACE_LENGTH: the length counts
    // before trimming.
    expect(fieldsSchema.safeParse([stored({ cell: `${' '.repeat(11)}B5` })]).success).toBe(false);
    // The upgrade of older fields runs before the schema, so it has to let null through without
    // throwing.
    expect(fieldsSchema.safeParse([null]).success).toBe(false);
  });

  it.each([
    [{ type: 'text', source: 'currentTime' }, ['hour', 'minute'], 'slash', 'now'],
    [{ type: 'text', source: 'currentDateTime' }, ['day', 'month', 'year', 'hour', 'minute'], 'slash', 'now'],
    [{ type: 'text', source: 'documentDate' }, ['day', 'month', 'year'], 'slash', 'documentDate'],
    [{ type: 'date', source: 'displayName' }, ['day', 'month', 'year'], 'slash', 'none'],
    [{ type: 'longDate', source: 'currentDate' }, ['day', 'month', 'year'], 'words', 'now'],
  ])('reads the older field %j', (older, parts, dateStyle, source) => {
    const [read] = fieldsSchema.parse([stored({ isRequired: true, ...older })] as never);
    expect(read).toMatchObject({
      type: 'dateTime',
      source,
      isRequired: true,
      time: { ...DEFAULT_TIME, parts, dateStyle },
    });
  });

  it('keeps settings for at most 100 sheets, and has the usual ones for every other sheet', () => {
    const settings = sheetSettingsSchema.parse({ B: { title: ' Đơn B ' } });
    expect(sheetSetting(settings, 'B')).toEqual({ isUsed: true, title: 'Đơn B', typeId: null });
    // A plain object inherits "constructor", so a bare lookup would find a function here instead
    // of no settings.
    expect(sheetSetting(settings, 'constructor')).toEqual({ isUsed: true, title: '', typeId: null });
    const tooMany = Object.fromEntries(Array.from({ length: 101 }, (_, index) => [`S${index}`, {}]));
    expect(sheetSettingsSchema.safeParse(tooMany).error?.issues[0]?.message).toBe('Too many sheets');
  });

  it('takes the items of a choice list, and keeps the last ones when the list is gone', () => {
    const field = newField({ id: id(1), sheet: 'Đơn' });
    // List 901 is current, 902 is removed but still hands over its items, and 903 is not passed at
    // all, so its field keeps the options it had.
    const linked = [901, 902, 903].map((list) => ({ ...field, listId: id(list), options: ['cũ'] }));
    const current = withChoiceLists(
      [...linked, field],
      [
        { id: id(901), items: ['mới'] },
        { id: id(902), items: ['cuối'], isRemoved: true },
      ],
    );
    expect(current.map(({ listId, options }) => ({ listId, options }))).toEqual([
      { listId: id(901), options: ['mới'] },
      { listId: null, options: ['cuối'] },
      { listId: null, options: ['cũ'] },
      { listId: null, options: [] },
    ]);
  });
});
