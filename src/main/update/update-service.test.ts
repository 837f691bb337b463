/*
 * Runs the update service against a temporary folder and a server held in memory, with manifests
 * signed by a key pair made for the run. The server is a table from address to answer, which a
 * test alters before it checks. Hooks are mocks, so quitting and launching are only recorded, and
 * the clock and the free space are fixed. The store and the installers are real files, which lets
 * a second service on the same folder play the next start of the program.
 */
import { createHash, generateKeyPairSync, randomBytes, sign } from 'node:crypto';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { keyIdOf } from './manifest';
import { UpdateService } from './update-service';
import { UpdateStore } from './update-store';

const { publicKey, privateKey } = generateKeyPairSync('ed25519');
/**
 * The last 32 bytes of the SPKI form are the bare key, the form in which the service takes its
 * public keys.
 */
const rawKey = publicKey.export({ format: 'der', type: 'spki' }).subarray(-32);
const installer = randomBytes(300_000);
const sha512 = createHash('sha512').update(installer).digest('base64');
const NAME = 'QOR-1.1.0-setup.exe';
const PATH = `https://updates.example/stable/${NAME}`;

/**
 * The changes go in before signing, so an altered manifest still has a matching signature and gets
 * as far as the content check. A different key changes only the key id, not who signs.
 */
function manifest(changes: object = {}, { key = rawKey } = {}): string {
  const signed = JSON.stringify({
    product: 'app.qor.desktop',
    platform: 'win32',
    arch: 'x64',
    channel: 'stable',
    version: '1.1.0',
    releasedAt: '2026-12-01',
    rollout: 100,
    notes: ['Nhanh hơn'],
    file: { name: NAME, size: installer.length, sha512 },
    ...changes,
  });
  const signature = sign(null, Buffer.from(signed), privateKey).toString('base64');
  return JSON.stringify({ format: 1, keyId: keyIdOf(key), signature, signed });
}

let folder: string;
let server: Record<string, () => Response>;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'qor-update-'));
  // The entries are functions because the body of a Response can be read only once.
  server = {
    'https://updates.example/stable/latest.yml': () => new Response(manifest()),
    [PATH]: () => new Response(installer),
  };
});
afterEach(() => rmSync(folder, { recursive: true, force: true }));

/**
 * Loads the store from the same file each time, so a service made later in a test sees what an
 * earlier one saved.
 */
async function createService({ currentVersion = '1.0.0', freeBytes = 1e12 } = {}) {
  const store = new UpdateStore({ file: join(folder, 'update.json') });
  await store.load();
  const hooks = {
    emit: vi.fn(),
    notify: vi.fn(),
    logError: vi.fn(),
    beforeInstall: vi.fn(async () => {}),
    quit: vi.fn(),
    launch: vi.fn(),
  };
  // The service has to cut both slashes from the end of the base address, or no entry of the table
  // would match.
  const service = new UpdateService({
    store,
    folder: join(folder, 'updates'),
    currentVersion,
    platform: 'win32',
    arch: 'x64',
    isSupported: true,
    source: { baseUrl: 'https://updates.example//', publicKeys: [rawKey] },
    fetch: async (address) => server[String(address)]?.() ?? new Response(null, { status: 404 }),
    now: () => 7,
    freeBytes: async () => freeBytes,
    hooks,
  });
  return { service, store, hooks };
}

describe('an update', () => {
  it('is fetched, checked, installed after the program has closed everything, and reported at the next start', async () => {
    const { service, hooks } = await createService();
    // One call goes all the way to ready, since a fresh store has automatic on and the check then
    // awaits the download.
    await service.check({ isManual: true });
    expect(service.state()).toMatchObject({ phase: 'ready', update: { version: '1.1.0' }, error: null });
    expect(hooks.notify).toHaveBeenCalledOnce();
    await service.install();
    expect(hooks.quit).toHaveBeenCalledOnce();
    expect(hooks.launch).not.toHaveBeenCalled();
    // With quit being a mock, the test itself plays the end of the program.
    service.launchPending();
    expect(hooks.launch).toHaveBeenCalledWith(join(folder, 'updates', NAME), [
      '/S',
      '--updated',
      '--force-run',
    ]);

    // The store still holds the installing record of 1.1.0, and the version now running equals it,
    // so the start reports a success.
    const next = await createService({ currentVersion: '1.1.0' });
    await next.service.start();
    // Clears the timers that start has set, so that they do not outlast the test.
    next.service.dispose();
    expect(next.service.state()).toMatchObject({
      updated: { to: '1.1.0', notes: ['Nhanh hơn'] },
      failed: null,
    });
    // An installer of 1.1.0 is not newer than a running 1.1.0, so it is tidied away.
    expect(readdirSync(join(folder, 'updates'))).toEqual([]);

    const again = await createService();
    // Here 1.0.0 runs although 1.1.0 was being installed, which counts as a failed installation.
    await again.store.update({ installing: { version: '1.1.0', notes: [] } });
    await again.service.start();
    again.service.dispose();
    expect(again.service.state().failed).toBe('1.1.0');
  });

  it('stays ready when the program is not left, or no backup could be made', async () => {
    const { service, store, hooks } = await createService();
    await service.check({ isManual: true });
    // Rejects only once, so the second install below gets past the backup.
    hooks.beforeInstall.mockRejectedValueOnce(new Error('no room'));
    await expect(service.install()).rejects.toMatchObject({ code: 'UPDATE_BACKUP_FAILED' });
    expect(hooks.quit).not.toHaveBeenCalled();
    await service.install();
    await service.cancelPending();
    // False shows that nothing is left to launch after the cancellation, although install had
    // succeeded.
    expect(service.launchPending()).toBe(false);
    expect(service.state().phase).toBe('ready');
    expect(store.data.installing).toBeNull();
  });

  it('is not installed when its file changed on the disk', async () => {
    const { service } = await createService();
    await service.check({ isManual: true });
    // Changes the finished download between check and install, so only the second hashing can
    // notice it.
    writeFileSync(join(folder, 'updates', NAME), 'something else');
    await expect(service.install()).rejects.toMatchObject({ code: 'UPDATE_INVALID' });
    expect(service.state().phase).toBe('available');
  });

  // Each case ends at a different point: equal length but another hash fails the final comparison,
  // twice the data fails the running count, and status 500 fails before a body is read.
  it.each([
    ['another file than announced', () => new Response(randomBytes(installer.length)), 'UPDATE_INVALID'],
    ['more than announced', () => new Response(Buffer.concat([installer, installer])), 'UPDATE_INVALID'],
    ['an error of the server', () => new Response(null, { status: 500 }), 'UPDATE_OFFLINE'],
  ])('leaves nothing behind after %s', async (_, answer, error) => {
    server[PATH] = answer;
    const { service } = await createService();
    await service.check({ isManual: true });
    // The check resolves although the download failed; the failure shows only in the state.
    expect(service.state()).toMatchObject({ phase: 'available', error });
    expect(readdirSync(join(folder, 'updates'))).toEqual([]);
  });

  it('needs room for itself and for what it unpacks', async () => {
    // The 300,000 bytes of the installer would fit into 1,000,000, but the 512 MiB kept to spare
    // do not.
    const { service } = await createService({ freeBytes: 1e6 });
    await service.check({ isManual: true });
    expect(service.state()).toMatchObject({ phase: 'available', error: 'DISK_FULL' });
  });
});

describe('a manifest', () => {
  // The reason shows which step refused, so the order of the checks is tested as well: the altered
  // version stops at the signature and never reaches the content. The padding with spaces leaves
  // valid JSON, so only the size can give it away.
  it.each([
    ['of another system', () => manifest({ arch: 'arm64' }), 'content'],
    [
      'with a path as its file',
      () => manifest({ file: { name: 'QOR-../x-setup.exe', size: 1, sha512 } }),
      'content',
    ],
    ['under another key', () => manifest({}, { key: randomBytes(32) }), 'unknown-key'],
    ['changed after it was signed', () => manifest().replace('1.1.0', '1.2.0'), 'signature'],
    ['that is too long', () => manifest() + ' '.repeat(65_536), 'size'],
    ['that is a page', () => '<html>', 'json'],
  ])('%s is refused', async (_, text, reason) => {
    server['https://updates.example/stable/latest.yml'] = () => new Response(text());
    const { service } = await createService();
    await expect(service.check({ isManual: true })).rejects.toMatchObject({
      code: 'UPDATE_INVALID',
      details: { reason },
    });
    // A failed check puts back the phase from before it, which is idle here.
    expect(service.state()).toMatchObject({ phase: 'idle', update: null });
  });

  it('offers nothing to an installation outside its rollout, or where the channel is empty', async () => {
    // Both answers end alike: no bucket lies below a rollout of 0, and a 404 means that nothing
    // was released.
    for (const answer of [
      () => new Response(manifest({ rollout: 0 })),
      () => new Response(null, { status: 404 }),
    ]) {
      server['https://updates.example/stable/latest.yml'] = answer;
      const { service } = await createService();
      expect(await service.check({ isManual: true })).toMatchObject({
        phase: 'idle',
        update: null,
        error: null,
      });
    }
  });
});

it('reads a store that somebody else wrote with care', async () => {
  const file = join(folder, 'update.json');
  // Three fields are malformed and must be replaced one by one, while the well-formed failed
  // version has to survive.
  writeFileSync(
    file,
    JSON.stringify({ automatic: 'yes', installId: 'ABC', lastVersion: '1', failed: '1.0.0' }),
  );
  const store = new UpdateStore({ file });
  await store.load();
  expect(store.data).toMatchObject({ automatic: true, lastVersion: null, failed: '1.0.0' });
  expect(store.data.installId).toMatch(/^[0-9a-f-]{36}$/);
  // Two updates started together must both reach the file, and no temporary file may remain.
  await Promise.all([store.update({ automatic: false }), store.update({ failed: null })]);
  expect(JSON.parse(readFileSync(file, 'utf8'))).toEqual(store.data);
  expect(existsSync(`${file}.tmp`)).toBe(false);
});
