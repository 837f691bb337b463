/*
 * Checks the XML reader, the writer and the tree lookups against small documents held in the tests
 * themselves. Reader cases go from text to a whole tree that is compared node by node, or to a
 * refusal matched by error code and message. The writer is fed a tree built by hand, so its
 * expected text does not depend on the reader, while the lookups run on a parsed tree.
 */
import { ErrorCode } from '@qor/core/errors';
import { describe, expect, test } from 'vitest';
import { attribute, element, first, sibling, textOf } from './xml';
import { parseXml } from './xml-reader';
import { serializeXml } from './xml-writer';

const refused = expect.objectContaining({
  code: ErrorCode.TEMPLATE_INVALID,
  message: 'The file is not a valid Office document',
});
const nested = (depth: number, inside: string) => '<a>'.repeat(depth) + inside + '</a>'.repeat(depth);

describe('parseXml', () => {
  // References are decoded in a single pass, so "&amp;lt;" gives "&lt;" and not "<". Unknown names
  // and unfinished references stay as written, while a number past 0x10FFFF yields nothing.
  test.each<[string, string, ReturnType<typeof element>]>([
    [
      'a declaration, both kinds of quotes and spaces around "="',
      '\uFEFF<?xml version="1.0"?>\n<w:p w:a=\'1\' b = "2 > 1"/>\n',
      element('w:p', { 'w:a': '1', b: '2 > 1' }),
    ],
    [
      'an unquoted value dropped, a repeated name with its last value',
      '<a b=1 c="2" d="3" c="4"/>',
      element('a', { c: '4', d: '3' }),
    ],
    [
      'references in one pass',
      '<a b="&quot;&#x41;&#66;">&amp;lt;&apos;&nbsp;&#x110000;&&#99</a>',
      element('a', { b: '"AB' }, ["&lt;'&nbsp;&&#99"]),
    ],
    [
      'a comment and a CDATA section beside text',
      '<a>x<!-- <b> -->y<![CDATA[<c>&amp;]]></a>',
      element('a', {}, ['x', 'y', '<c>&amp;']),
    ],
    ['white space between elements', '<a>\n  <b></b>\n</a>', element('a', {}, ['\n  ', element('b'), '\n'])],
    ['the first of two roots, text around them dropped', 'x<a/>y<b/>', element('a')],
  ])('reads %s', (_, text, root) => {
    expect(parseXml(text)).toEqual(root);
  });

  // Plain text before the root is dropped, but a CDATA section there becomes the document's first
  // child, and a root that is a string is refused. In "1 < 2" the space after "<" leaves an empty
  // name.
  test.each([
    '',
    ' \n',
    '<!DOCTYPE a [<!ENTITY b "c">]><a>&b;</a>',
    '<a>',
    '<a></b>',
    '<a></A>',
    '</a>',
    '<a></a></a>',
    '<a>1 < 2</a>',
    '<a b="1>x</a>',
    '<a><!-- </a>',
    '<a><![CDATA[</a>',
    '<?xml <a/>',
    '<![CDATA[x]]><a/>',
  ])('refuses %j', (text) => {
    expect(() => parseXml(text)).toThrow(refused);
  });

  test('reads 199 elements inside one another and an empty one in the last, but no more', () => {
    // The document around the root counts as open too: 199 + 1 reaches the limit of 200, and the
    // empty element is never opened. One level more makes 201.
    expect(textOf(parseXml(nested(199, 'x<b/>')))).toBe('x');
    expect(() => parseXml(nested(200, 'x'))).toThrow(refused);
  });

  test('reads hostile markup in time that grows with its length only', () => {
    const size = 2_000_000;
    const start = process.cpuUsage();
    expect(() => parseXml(`<a ${'b="'.repeat(size)}`)).toThrow(refused);
    expect(() => parseXml(`<a>${'&x'.repeat(size)}`)).toThrow(refused);
    expect(() => parseXml(`<a ${'b '.repeat(size)}`)).toThrow(refused);
    // Microseconds of its own work: a busy machine adds none.
    expect(process.cpuUsage(start).user).toBeLessThan(5_000_000);
  });
});

test('writes what it read, escaped, without what XML cannot carry', () => {
  // A null attribute is left out but an empty one is written. The lone surrogate goes while the
  // emoji's pair stays. One empty string counts as a child, hence "<d></d>" beside "<c/>".
  const root = element('a', { b: 'x"\n\r\t\'<', gone: null, 'r:id': '' }, [
    element('c'),
    'Tổng & <1>\u0001\uD800 😀',
    element('d', {}, ['']),
  ]);
  expect(new TextDecoder().decode(serializeXml(root))).toBe(
    '<?xml version="1.0" encoding="UTF-8" standalone="yes"?>\n' +
      '<a b="x&quot;&#10;&#13;&#9;\'&lt;" r:id=""><c/>Tổng &amp; &lt;1&gt; 😀<d></d></a>',
  );
});

test('finds elements and attributes whatever prefix the writer chose', () => {
  const root = parseXml('<x:sst xmlns:r="u" r:id="1"><x:si><x:t>a</x:t></x:si><si r:id="2" id="3"/></x:sst>');
  expect(textOf(first(root, 'si', 't'))).toBe('a');
  expect(first(root, 'sheetViews', 'sheetView')).toBeUndefined();
  expect(attribute(root, 'id')).toBe('1');
  expect(attribute(first(root), 'r:id')).toBe('1');
  // The exact name wins although "r:id" stands before it.
  expect(attribute(root.children[1] as typeof root, 'id')).toBe('3');
  expect(attribute(undefined, 'id')).toBeUndefined();
  expect(sibling(root, 'si').name).toBe('x:si');
});
