/*
 * Checks the device's self-signed certificate and the LanStore that keeps it with the paired
 * devices in a sealed file. The store tests share one clock variable, and each load builds a new
 * store on the test's file, so a second load shows only what was really saved.
 */
import { createPublicKey, X509Certificate } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, describe, expect, it } from 'vitest';
import { testStorage } from '../security/test-vault';
import { createIdentity } from './certificate';
import { LanStore } from './identity';

// DER integers are signed and use as few bytes as possible. FF01 and 80 have their top bit set and
// need a leading zero byte to stay positive, which the printed serial leaves out.
it.each([
  ['ff01', 'FF01'],
  ['000080', '80'],
  ['000001', '01'],
])(
  'a certificate with the serial bytes %s is signed by its own key and has a positive serial',
  (bytes, serial) => {
    const { key, cert } = createIdentity(Date.UTC(2026, 0, 15, 8), Buffer.from(bytes, 'hex'));
    const certificate = new X509Certificate(cert);
    expect(certificate.verify(createPublicKey(key))).toBe(true);
    expect(certificate).toMatchObject({
      serialNumber: serial,
      subject: 'CN=QOR device',
      validFrom: 'Jan 14 08:00:00 2026 GMT',
      validTo: 'Dec 31 23:59:59 2049 GMT',
    });
  },
);

describe('the store of paired devices', () => {
  let file: string;
  let time = 0;
  beforeEach(() => {
    const folder = mkdtempSync(join(tmpdir(), 'qor-identity-'));
    file = join(folder, 'lan.json');
    return () => rmSync(folder, { recursive: true });
  });
  const load = (secureStorage = testStorage()) =>
    new LanStore({ file, secureStorage, now: () => time }).load();
  const peer = (id: string, address = '10.0.0.1') => ({ id, name: id, address, port: null });

  it('keeps its id and what was changed at the same moment, for this user only', async () => {
    time = 1;
    const store = await load();
    // Each call changes the list in memory before it first waits, so the second one sees the first
    // one's device.
    await Promise.all(['a', 'b'].map((id) => store.remember(peer(id), { isNew: true })));
    time = 2;
    await Promise.all([store.remember(peer('a', '10.0.0.2')), store.remember(peer('stranger'))]);
    expect(await load()).toMatchObject({
      id: store.id,
      devices: [{ id: 'b' }, { id: 'a', address: '10.0.0.2', pairedAt: 1, seenAt: 2 }],
    });

    // Storage that can't unseal the file gets a new identity, which load writes over the old one,
    // so the kept devices have to be checked first.
    const elsewhere = await load(testStorage('other'));
    expect(elsewhere.id).not.toBe(store.id);
    expect(elsewhere.devices).toEqual([]);
    await expect(load({ ...testStorage(), isAvailable: () => false })).rejects.toThrow('LAN_UNAVAILABLE');
  });

  it('takes no 51st device, but one of the 50 again', async () => {
    const store = await load();
    for (let count = 0; count < 50; count++) await store.remember(peer(String(count)), { isNew: true });
    await expect(store.remember(peer('51'), { isNew: true })).rejects.toThrow('LAN_TOO_MANY');
    // A known id skips the limit, so this passes by not rejecting.
    await store.remember(peer('7'), { isNew: true });
  });
});
