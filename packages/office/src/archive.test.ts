/*
 * Checks how an Office package is opened, read, changed and saved, with packages zipped in memory
 * and, where a zip writer would not make the case, patched byte by byte. Opening is tested against
 * limits and damaged data, and reading against encodings, odd names and relationships. Saving must
 * leave bytes alone unless a tree was marked as changed or newly set. The limits on XML apply
 * later than those on the package: when a part is parsed, or when a tree is saved.
 */
import { deflateRawSync } from 'node:zlib';
import { ErrorCode } from '@qor/core/errors';
import { unzipSync, zipSync } from 'fflate';
import { describe, expect, test } from 'vitest';
import { OfficeArchive, resolvePath } from './archive';
import { element } from './xml';

const text = (value: string) => new TextEncoder().encode(value);
/**
 * Matches by code alone, so the wording of an error may change freely.
 */
const failure = (code: string) => expect.objectContaining({ code });
/**
 * Gives back a function, since `toThrow` has to make the call itself to catch what it throws.
 */
const opening = (bytes: Uint8Array, limits?: Parameters<typeof OfficeArchive.open>[1]) => () =>
  OfficeArchive.open(bytes, limits);

const RELATIONSHIPS = `<Relationships>
  <Relationship Id="r1" Type="http://x/relationships/drawing" Target="../drawings/drawing1.xml"/>
  <Relationship Id="r2" Type="http://x/relationships/hyperlink" Target="https://x.vn" TargetMode="External"/>
</Relationships>`;

/**
 * The order and the odd spacing matter: saving is compared with both. The content types stand last
 * here so that moving them to the front shows.
 */
const files = {
  'xl/worksheets/sheet1.xml': text('<a  b="1"></a>'),
  'xl/ảnh.png': Uint8Array.of(1, 2, 3),
  '_rels/.rels': text('<Relationships/>'),
  'xl/worksheets/_rels/sheet1.xml.rels': text(RELATIONSHIPS),
  '[Content_Types].xml': text('<Types/>'),
};

describe('opening', () => {
  const empty = (count: number) =>
    zipSync(Object.fromEntries(Array.from({ length: count }, (_, i) => [`${i}/`, text('')])));

  test('refuses by size, number and unpacked size before anything is unpacked', () => {
    // The unpacked sizes add up to 150, so a limit of 150 passes and 149 fails: a limit itself is
    // still allowed.
    const bytes = zipSync({ a: new Uint8Array(100), b: new Uint8Array(50) });
    const large = failure(ErrorCode.TEMPLATE_TOO_LARGE);
    expect(opening(bytes, { maxBytes: bytes.length, maxUnpacked: 150 })).not.toThrow();
    expect(opening(bytes, { maxBytes: bytes.length - 1 })).toThrow(large);
    expect(opening(bytes, { maxUnpacked: 149 })).toThrow(large);
    expect(opening(empty(2000))).not.toThrow();
    expect(opening(empty(2001))).toThrow(large);
  });

  test.each([
    ['an old Office file', [0xd0, 0xcf, 0x11, 0xe0, 0], '', ErrorCode.TEMPLATE_OLD_FORMAT],
    [
      'a file with a password',
      [0xd0, 0xcf, 0x11, 0xe0, 0],
      'EncryptedPackage',
      ErrorCode.TEMPLATE_UNSUPPORTED,
    ],
    ['anything else', [0x50, 0x4b, 3, 4], 'x', ErrorCode.TEMPLATE_INVALID],
    ['nothing', [], '', ErrorCode.TEMPLATE_INVALID],
  ])('refuses %s', (_, header, name, code) => {
    // The first two rows begin with the same bytes. Only the name behind them, in UTF-16, tells a
    // file with a password from an old one.
    expect(opening(Uint8Array.from([...header, ...Buffer.from(name, 'utf16le')]))).toThrow(failure(code));
  });

  test('never unpacks more than an entry declares', () => {
    // 16 MiB of zeros pack into very little, so the package itself is small.
    const bomb = Buffer.from(zipSync({ a: [new Uint8Array(16 * 1024 * 1024), { level: 9 }] }));
    const directory = bomb.lastIndexOf(Buffer.from('PK\x01\x02', 'latin1'));
    // Byte 24 of a directory entry holds the unpacked size. Declaring 10 bytes gets the entry past
    // the size limits, so unpacking itself has to stop.
    bomb.writeUInt32LE(10, directory + 24);
    const before = process.memoryUsage().arrayBuffers;
    expect(opening(bomb)).toThrow(failure(ErrorCode.TEMPLATE_INVALID));
    // The error alone would not prove it: unpacking all 16 MiB before refusing would also throw,
    // but shows in the memory of the buffers.
    expect(process.memoryUsage().arrayBuffers - before).toBeLessThan(1024 * 1024);
  });

  test('refuses damaged data', () => {
    // Stored without compression, so that the text can be found in the bytes.
    const bytes = zipSync({ a: [text('content'), { level: 0 }] });
    const damaged = Buffer.from(bytes);
    // No length changes, so only the checksum can give this away.
    damaged[damaged.indexOf('content')] = 0;
    expect(opening(damaged)).toThrow(failure(ErrorCode.TEMPLATE_INVALID));
    // The record that ends a zip has 22 bytes here; cutting 30 takes it away along with the end of
    // the directory.
    expect(opening(bytes.subarray(0, bytes.length - 30))).toThrow(failure(ErrorCode.TEMPLATE_INVALID));
  });

  test('reads packages whose sizes stand in 64 bits', () => {
    const data = text('streamed');
    // Packed once more only for its length, which is taken for that of the entry fflate makes from
    // the same text.
    const packed = deflateRawSync(data);
    const plain = Buffer.from(zipSync({ a: data }));
    const directory = plain.indexOf(Buffer.from('PK\x01\x02', 'latin1'));
    // Four bytes for the id and the length of the field, then eight for each size, the unpacked
    // one first.
    const extra = Buffer.alloc(20);
    extra.writeUInt16LE(1, 0);
    extra.writeUInt16LE(16, 2);
    extra.writeBigUInt64LE(BigInt(data.length), 4);
    extra.writeBigUInt64LE(BigInt(packed.length), 12);
    // All bits set in a 32-bit size means that the real one stands in the extra field.
    plain.writeUInt32LE(0xffffffff, directory + 20);
    plain.writeUInt32LE(0xffffffff, directory + 24);
    plain.writeUInt16LE(extra.length, directory + 30);
    // The fixed part of a directory entry has 46 bytes and the name "a" one; the extra field
    // follows the name. The directory still starts where it did, so its offset stays right.
    const nameEnd = directory + 46 + 1;
    const large = Buffer.concat([plain.subarray(0, nameEnd), extra, plain.subarray(nameEnd)]);
    expect(OfficeArchive.open(large).bytes('a')).toEqual(Buffer.from(data));
  });
});

test('saves every untouched part as it was, the content types first', () => {
  const archive = OfficeArchive.open(zipSync(files));
  // Changed without `markChanged`, so this must not reach the saved file.
  archive.xml('xl/worksheets/sheet1.xml')!.attributes.b = '2';
  const saved = unzipSync(archive.save());
  // `toEqual` ignores the order of keys, so the order needs a check of its own.
  expect(Object.keys(saved)).toEqual([
    '[Content_Types].xml',
    '_rels/.rels',
    'xl/worksheets/sheet1.xml',
    'xl/ảnh.png',
    'xl/worksheets/_rels/sheet1.xml.rels',
  ]);
  expect(saved).toEqual(files);
});

test('writes changed and new trees, and leaves removed parts out', () => {
  const archive = OfficeArchive.open(zipSync(files));
  archive.xml('xl/worksheets/sheet1.xml')!.attributes.b = '2';
  archive.markChanged('xl/worksheets/sheet1.xml');
  // Marking a path that has no part must do no harm.
  archive.markChanged('xl/missing.xml');
  archive.setXml('new.xml', element('n'));
  archive.remove('xl/ảnh.png');
  expect(archive.has('new.xml')).toBe(true);
  // A part set as a tree exists at once but has no bytes before it is saved.
  expect(archive.bytes('new.xml')).toBeUndefined();

  const saved = unzipSync(archive.save());
  // The double space and the closing tag of the source are gone: the part was written anew from
  // its tree.
  expect(new TextDecoder().decode(saved['xl/worksheets/sheet1.xml'])).toMatch(/\n<a b="2"\/>$/);
  expect(Object.keys(saved).at(-1)).toBe('new.xml');
  expect(saved).not.toHaveProperty(['xl/ảnh.png']);
});

test.each<BufferEncoding>(['utf8', 'utf16le'])('reads an XML part in %s', (encoding) => {
  // The mark at the start tells the encoding and must not end up in the tree.
  const part = Buffer.from('\uFEFF<a b="Tổng"/>', encoding);
  expect(new OfficeArchive(new Map([['a.xml', part]])).xml('a.xml')).toEqual(element('a', { b: 'Tổng' }));
});

test('refuses an XML part that is too large only when it is asked for', () => {
  // One byte above 8 MiB. Neither the constructor nor a look at another part may fail because of
  // it.
  const archive = new OfficeArchive(new Map([['a.xml', new Uint8Array(8 * 1024 * 1024 + 1)]]));
  expect(() => archive.xml('a.xml')).toThrow(failure(ErrorCode.TEMPLATE_TOO_LARGE));
  expect(archive.xml('b.xml')).toBeUndefined();
});

test('refuses a small package that would fill the memory with tiny elements', () => {
  // Instructions count as well, and leave nothing in the memory of this test.
  const part = text(`${'<??>'.repeat(2_000_000)}<a/>`);
  // Each part has 8,000,004 bytes, just under the 8 MiB for one part. Two are read and the third
  // is refused, so what counts is the sum over the whole archive.
  const archive = new OfficeArchive(new Map(['1', '2', '3'].map((name) => [name, part])));
  expect([archive.xml('1'), archive.xml('2')]).toEqual([element('a'), element('a')]);
  expect(() => archive.xml('3')).toThrow(failure(ErrorCode.TEMPLATE_TOO_LARGE));
});

test('finds parts however their names are written', () => {
  const archive = OfficeArchive.open(
    zipSync({
      'xl\\Worksheets\\bảng 1.xml': text('<a/>'),
      '[content_types].xml': text('<Types/>'),
      '_rels/.rels': text(
        '<Relationships><Relationship Id="r" Target="XL/worksheets/b%E1%BA%A3ng%201.xml"/></Relationships>',
      ),
    }),
  );
  // The target is given by the name the part has in the package, with its own capitals but with
  // slashes turned forward.
  expect(archive.relationships('').get('r')?.target).toBe('xl/Worksheets/bảng 1.xml');
  expect(archive.xml('xl/worksheets/b%E1%BA%A3ng%201.xml')).toEqual(element('a'));
  expect(archive.has('[Content_Types].xml')).toBe(true);
  archive.remove('XL/worksheets/bảng 1.xml');
  expect(Object.keys(unzipSync(archive.save()))).toEqual(['[content_types].xml', '_rels/.rels']);
  expect(resolvePath('xl/', 'worksheets\\sheet1.xml')).toBe('xl/worksheets/sheet1.xml');
});

test('follows relationships', () => {
  const archive = OfficeArchive.open(zipSync(files));
  // The type is cut down to the last piece of its address, and the target is resolved from the
  // folder of the sheet, not from that of the relationships part.
  expect([...archive.relationships('xl/worksheets/sheet1.xml')]).toEqual([
    ['r1', { type: 'drawing', target: 'xl/drawings/drawing1.xml', isExternal: false }],
    ['r2', expect.objectContaining({ type: 'hyperlink', isExternal: true })],
  ]);
  expect(archive.relationships('xl/workbook.xml').size).toBe(0);
  expect(resolvePath('xl/', './worksheets/sheet1.xml')).toBe('xl/worksheets/sheet1.xml');
  expect(resolvePath('xl/worksheets/', '/xl/a.xml')).toBe('xl/a.xml');
  // Steps above the root are dropped.
  expect(resolvePath('xl/', '../../../a.xml')).toBe('a.xml');
});

test('a change that the package could not be opened with again is not saved', () => {
  const archive = OfficeArchive.open(zipSync(files));
  // The text alone fills 8 MiB, so the tags around it push the part over the limit. `setXml`
  // accepts it; the refusal comes with `save`.
  archive.setXml('xl/worksheets/sheet1.xml', element('a', {}, ['x'.repeat(8 * 1024 * 1024)]));
  expect(() => archive.save()).toThrow(failure(ErrorCode.TEMPLATE_TOO_LARGE));
});

test('an empty entry that is called deflated needs no packed byte', () => {
  const bytes = Buffer.from(zipSync({ empty: new Uint8Array() }, { level: 0 }));
  const DEFLATED = 8;
  // Byte 10 of a directory entry names the method. Even an empty deflate stream has some bytes, so
  // inflating these zero bytes would fail.
  bytes.writeUInt16LE(DEFLATED, bytes.indexOf('PK\x01\x02') + 10);
  expect(OfficeArchive.open(bytes).bytes('empty')).toHaveLength(0);
});
