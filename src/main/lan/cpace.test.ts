/*
 * Checks the key exchange against fixed vectors and between two live runs. On each side startCpace
 * yields a share, and finish turns the other side's share into the key or null. A given scalar
 * makes the result exact; without one it is random, and a confirmation tag shows whether both keys
 * are equal.
 */
import { describe, expect, it } from 'vitest';
import { type CpaceInput, confirmation, isConfirmed, lvCat, shortCode, startCpace } from './cpace';

const hex = (text: string) => Buffer.from(text, 'hex');
const littleEndian = (text: string) => BigInt(`0x${hex(text).reverse().toString('hex')}`);

// The test vectors of draft-irtf-cfrg-cpace-21, appendix B.3.
const SHARED = {
  prs: Buffer.from('Password'),
  ci: lvCat(Buffer.from('A_initiator'), Buffer.from('B_responder')),
  sid: hex('7e4b4791d6a8ef019b936c79fb7f2c57'),
};
const [AD_A, AD_B] = [Buffer.from('ADa'), Buffer.from('ADb')];
const SCALAR_A = littleEndian('da3d23700a9e5699258aef94dc060dfda5ebb61f02a5ea77fad53f4ff0976d08');
const SCALAR_B = littleEndian('d2316b454718c35362d83d69df6320f38578ed5984651435e2949762d900b80d');
const SHARE_A = hex('d6bac480f2c386c394efc7c47adb9925dcd2630b64f240c50f8d0eec482b9157');
const SHARE_B = hex('3ea7e0b19560d7c0b0f5734f63b955286dfa8232b5ebe63324e2d9e7433f7258');
const ISK = hex(
  'b69effbf61b51d56401c0f65601abe428de8206feaaf0e32198896dcae7b35cd' +
    '2b38950a39dfd5d4a79164614c2984f7daa460b588c1e80c3fa2068af7900447',
);

describe('CPace', () => {
  it('gives the shares and the key of the draft', () => {
    const a = startCpace({ ...SHARED, ad: AD_A }, SCALAR_A);
    const b = startCpace({ ...SHARED, ad: AD_B }, SCALAR_B);
    expect([Buffer.from(a.share), Buffer.from(b.share)]).toEqual([SHARE_A, SHARE_B]);
    expect([a.finish(true, SHARE_B, AD_B), b.finish(false, SHARE_A, AD_A)]).toEqual([ISK, ISK]);
  });

  it.each<[string, Partial<CpaceInput>, boolean]>([
    ['nothing', {}, true],
    ['the password', { prs: Buffer.from('password') }, false],
    ['a certificate', { ci: Buffer.from('in the middle') }, false],
  ])('agrees on a key only when nothing differs (here: %s)', (_, other, agrees) => {
    // In UTF-8 this takes 192 bytes, so its length needs two LEB128 bytes, and the padding, 127 -
    // 212, would be negative without the lower limit of 0.
    const shared = { ...SHARED, prs: Buffer.from('ệ'.repeat(64)) };
    const a = startCpace({ ...shared, ad: AD_A });
    const b = startCpace({ ...shared, ...other, ad: AD_B });
    const tag = confirmation(b.finish(false, a.share, AD_A)!, 'responder');
    expect(isConfirmed(a.finish(true, b.share, AD_B)!, 'responder', tag)).toBe(agrees);
  });

  // A share of one byte fails to decode, and the caught error becomes null. The 32 zero bytes do
  // decode, to the identity, which is0 then turns down.
  it.each(['2b3c6b8c4f3800e7aef6864025b4ed79bd599117e427c41bd47d93d654b4a51c', '00'.repeat(32), '00'])(
    'makes no key of the share %s',
    (share) => expect(startCpace({ ...SHARED, ad: AD_A }).finish(true, hex(share), AD_B)).toBeNull(),
  );

  it('takes no tag that is reflected, cut short or a text', () => {
    const tag = confirmation(ISK, 'responder');
    // The cut tag has 63 bytes, on which timingSafeEqual alone would throw. The text has the right
    // length, 64, so only the type check stops it.
    const wrong = [confirmation(ISK, 'initiator'), tag.subarray(1), tag.toString('latin1')];
    expect(wrong.filter((other) => isConfirmed(ISK, 'responder', other))).toEqual([]);
  });

  it('keeps what devices of other versions rely on', () => {
    // 128 has seven low zero bits, written as 80 with the continuation bit, then 01 for the rest.
    // The last zero byte is the length of the empty item.
    expect(lvCat(Buffer.alloc(128), Buffer.of()).toString('hex')).toBe(`8001${'00'.repeat(129)}`);
    expect([shortCode(ISK), confirmation(ISK, 'initiator').toString('hex', 0, 8)]).toEqual([
      '757 115',
      '1468c63614e2ab78',
    ]);
  });
});
