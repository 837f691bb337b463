/*
 * Exercises `runLink` over a pair of joined streams. `link` connects two devices that each have
 * their own database and folder, while `scripted` leaves one end to the test, which writes frames
 * by hand and reads what the link answers. `asking` builds on that and stops where the link has
 * requested one file. `pull` and `settle` carry rows between databases without a link, which sets
 * up what each side knows beforehand. Many tests send a ping and wait for the pong to learn that
 * the frames before it have been read.
 */
import { randomBytes } from 'node:crypto';
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Duplex } from 'node:stream';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { until } from '../app/test-computers';
import { Mutex } from '../base/mutex';
import { insertRecord } from '../database/records';
import { FileStore } from '../files/file-store';
import { storedFileName } from '../files/stored-files';
import type { SyncBatch } from '../sync/change-log';
import { openTestDevice, pull, settle } from '../sync/test-devices';
import { FileSync } from './file-sync';
import { FrameReader, type LanMessage, MAX_BATCH, writeData, writeMessage } from './frames';
import { type LinkOptions, runLink } from './sync-link';
import { streamPair } from './test-streams';

/**
 * Only bounds a wait that would otherwise hang.
 */
const WAIT_MS = 25_000;
/**
 * A minute is longer than WAIT_MS, so pings and the idle limit stay out of a test unless it lowers
 * them. Tests that script each message raise `checkMs` to a minute for the same reason.
 */
const timing = { checkMs: 5, pingMs: 60_000, idleMs: 60_000 };

/**
 * Each device encrypts with its own random key, so a stored file cannot just be copied from one
 * folder to another.
 */
function device(id: string) {
  const opened = openTestDevice(id);
  const filesDir = mkdtempSync(join(tmpdir(), 'qor-link-'));
  const fileLock = new Mutex();
  // Taking the lock lets a file operation that is still running finish before the folder goes.
  onTestFinished(() => fileLock.run(() => rmSync(filesDir, { recursive: true, maxRetries: 3 })));
  const fileStore = new FileStore({ filesDir, fileKey: randomBytes(32), fileLock });
  const { db, tasks, personalId: workspaceId } = opened;
  return {
    ...opened,
    filesDir,
    fileLock,
    fileStore,
    files: new FileSync({ db, fileStore }),
    // Adds the content together with an attachment row on a new task. The id it resolves to names
    // both the row and the stored file.
    attach(content: Buffer) {
      const taskId = tasks.create({ workspaceId, title: 'T' }).id;
      return fileStore.addContent('a', content, (file) =>
        insertRecord(db, 'attachments', { ...file, taskId }, 1),
      );
    },
  };
}
type Device = ReturnType<typeof device>;

/** Answers the code with which the link ends. */
function run({ sync, files, now }: Device, socket: Duplex, peerId: string, options?: Partial<LinkOptions>) {
  onTestFinished(() => void socket.destroy());
  // `options` is spread over these later and replaces `timing` as a whole, so a test that changes
  // one interval spreads the others in again.
  const parts = { socket, reader: new FrameReader(socket), peer: { id: peerId }, sync, files, now, timing };
  // Turns a failure into its code, so that waiting for the end does not throw. A link that ends
  // without an error gives undefined.
  return runLink({ ...parts, focus: null, onApplied() {}, isLocked: () => false, ...options }).catch(
    (error: { code: string }) => error.code,
  );
}

/**
 * Both ends run in the background. `ended` holds their codes in the order a, b.
 */
function link(a: Device, b: Device) {
  const ends = streamPair();
  return { ends, ended: Promise.all([run(a, ends[0], b.id), run(b, ends[1], a.id)]) };
}

/** A link whose other end the test plays. Its first pull has been read. */
async function scripted(on: Device, options?: Partial<LinkOptions>) {
  const [near, far] = streamPair();
  const reader = new FrameReader(far);
  // The far end has to read whole batches, so its limit is raised to theirs.
  reader.maxMessage = MAX_BATCH;
  // The peer is called 'a' whatever the test plays, so what arrives is booked under that id, and
  // `received('a')` tells how far it got.
  const ended = run(on, near, 'a', options);
  const hear = (type: string) => reader.message(type, WAIT_MS);
  await hear('pull');
  return { far, ended, hear, say: (message: LanMessage) => writeMessage(far, message) };
}

/** The link has the row of a file with the content "abc", and has asked for that. */
async function asking(options?: Partial<LinkOptions>) {
  const [a, b] = [device('a'), device('b')];
  const id = await a.attach(Buffer.from('abc'));
  // Brings the row without its content, so the link finds a file missing as soon as it starts.
  pull(b, a);
  const script = await scripted(b, { timing: { ...timing, checkMs: 60_000 }, ...options });
  expect(await script.hear('file-get')).toMatchObject({ id });
  return { ...script, a, b, id };
}

describe('a link', () => {
  it('pulls exactly once more for all the pokes that come during a pull', async () => {
    const { say, hear } = await scripted(device('b'));
    const batch = (upTo: number, more: boolean) => say({ type: 'batch', epoch: 'e', rows: [], upTo, more });
    // The pull that `scripted` has read is still unanswered, and `more: true` keeps it going after
    // the first batch. Both pokes therefore fall into it. When the second batch ends it, a single
    // pull follows from where that batch stopped, at 2.
    say({ type: 'poke' });
    batch(1, true);
    say({ type: 'poke' });
    batch(2, false);
    expect(await hear('pull')).toEqual({ type: 'pull', epoch: 'e', since: 2 });
    // Ends the second pull with nothing new. A third one would be sent ahead of the pong.
    batch(2, false);
    say({ type: 'ping' });
    await hear('pong');
  });

  it('sends back nothing that came over it, and every other version of a row once', async () => {
    const [a, b] = [device('a'), device('b')];
    const { id } = b.tasks.create({ workspaceId: b.personalId, title: '0' });
    // The row is written 500 times, counting its creation, and may still turn up only once in what
    // is sent.
    for (let count = 1; count < 500; count++) b.tasks.update({ id, title: String(count) });
    const theirs = a.workspaces.create({ name: 'W', kind: 'custom', color: 'blue' }).id;
    const { say, hear } = await scripted(b, { timing: { ...timing, checkMs: 60_000 } });
    // Makes the workspace of the other device arrive over the link, so that its key must be absent
    // from the batches below.
    say({ type: 'batch', ...a.sync.changesSince({}) });
    say({ type: 'pull' });
    const keys: string[] = [];
    // One pull is answered by as many batches as it takes, and the last has `more` false.
    for (let more = true; more; ) {
      const batch = (await hear('batch')) as LanMessage & SyncBatch;
      keys.push(...batch.rows.map(({ key }) => key));
      more = batch.more;
    }
    // Other rows of the device are sent as well and do not matter here, hence the filter.
    expect(keys.filter((key) => key === id || key === theirs)).toEqual([id]);
  });

  // A string stands for raw file data and an object for a message. The link has already asked for
  // `id`, so each case breaks just the one rule in its name.
  it.each<[string, (id: string) => (LanMessage | string)[]]>([
    ['an unknown message', () => [{ type: 'error' }]],
    ['data without a file', () => ['abc']],
    ['the end of no file', () => [{ type: 'file-end' }]],
    ['a file that was not asked for', () => [{ type: 'file', id: 'other', sizeBytes: 3 }]],
    ['a file inside a file', (id) => [3, 3].map((sizeBytes) => ({ type: 'file', id, sizeBytes }))],
    ['more data than was announced', (id) => [{ type: 'file', id, sizeBytes: 2 }, 'abc']],
    ['data of a file without a size', (id) => [{ type: 'file', id, sizeBytes: '3' }, 'a']],
  ])('ends at %s', async (_, frames) => {
    const { far, say, ended, id } = await asking();
    for (const frame of frames(id))
      typeof frame === 'string' ? await writeData(far, Buffer.from(frame)) : say(frame);
    expect(await ended).toBe('LAN_PROTOCOL');
  });

  it('brings back the whole workspace that one side removed before the other renamed it', async () => {
    const [a, b] = [device('a'), device('b')];
    const { id } = a.workspaces.create({ name: 'Công ty', kind: 'company', color: 'blue' });
    a.tasks.create({ workspaceId: id, title: 'T' });
    settle(a, b);
    b.workspaces.remove({ id });
    // Later than the removal, and made without knowing of it. The newer change has to win on both
    // sides and bring the task back along with the workspace.
    a.workspaces.update({ id, name: 'Văn phòng' });
    link(a, b);
    const live = 'SELECT title FROM tasks WHERE deleted_at IS NULL';
    await until(() => b.column(live).length === 1);
    // The side that renamed must not have taken over the removal either.
    expect(a.column(live)).toEqual(['T']);
  });

  it('ends after silence, and when the session is locked', async () => {
    // The far end says nothing after the first pull, so 20 ms of silence are enough to end the
    // link.
    const silent = await scripted(device('b'), { timing: { ...timing, idleMs: 20 } });
    const locked = await scripted(device('b'), { isLocked: () => true });
    expect([await silent.ended, await locked.ended]).toEqual(['LAN_TIMEOUT', 'LAN_UNREACHABLE']);
  });

  it('ends on both sides, and frees the files, when both close it in the middle of sending', async () => {
    const [a, b] = [device('a'), device('b')];
    const ids = await Promise.all([a, b].map((side) => side.attach(randomBytes(20_000_000))));
    const { ends, ended } = link(a, b);
    let received = 0;
    ends[0].on('data', ({ length }) => {
      received += length;
      // Each file has 20 MB, so after the first one both directions are still busy when the two
      // ends are closed together.
      if (received > 1_000_000) for (const end of ends) end.destroy();
    });
    expect(await ended).toEqual(['LAN_UNREACHABLE', 'LAN_UNREACHABLE']);
    // Only the device's own file may remain, and the part received from the other must be gone.
    // Clearing it away can outlast the link, hence the wait.
    const kept = [storedFileName(ids[0]!)];
    await vi.waitFor(() => expect(readdirSync(a.filesDir)).toEqual(kept), WAIT_MS);
    // A new link gets both files across only if the broken one has let go of them.
    link(a, b);
    await until(async () => (await a.fileStore.has(ids[1]!)) && b.fileStore.has(ids[0]!));
  });
});

describe('the content of a file', () => {
  it.each(['ab', 'abd', 'abcd'])(
    'is not kept when "%s" comes, and is not asked for again',
    async (content) => {
      const onApplied = vi.fn();
      const { far, say, hear, b, id } = await asking({ onApplied });
      // The announced size fits the data that follows, so the frames themselves are in order. Only
      // a comparison with the row, which describes "abc", can tell that the content is too short,
      // different or too long.
      say({ type: 'file', id, sizeBytes: content.length });
      await writeData(far, Buffer.from(content));
      for (const type of ['file-end', 'poke', 'ping']) say({ type });
      await hear('pong');
      // The content may still be under examination when the pong comes. An empty folder means
      // something only after the link has reported.
      await until(() => onApplied.mock.lastCall);
      expect(readdirSync(b.filesDir)).toEqual([]);
      // A second request for the file would arrive before this pong.
      say({ type: 'ping' });
      await hear('pong');
    },
  );

  it('counts as a change of the data when it has come after its row', async () => {
    const onApplied = vi.fn();
    const { far, say, id } = await asking({ onApplied });
    say({ type: 'file', id, sizeBytes: 3 });
    await writeData(far, Buffer.from('abc'));
    say({ type: 'file-end' });
    await vi.waitUntil(() => onApplied.mock.lastCall, WAIT_MS);
    // The row came before the link began, so the 1 can only be the file.
    expect(onApplied.mock.calls).toEqual([[1]]);
  });

  it('keeps nobody waiting who adds a file, and is dropped when its row went meanwhile', async () => {
    const { far, say, hear, b, id } = await asking();
    say({ type: 'file', id, sizeBytes: 3 });
    // The transfer is open here, and its data is sent only after this line. If receiving held the
    // file lock throughout, this would wait for good.
    const own = await b.attach(Buffer.from('của tôi'));
    // Removes the row between the announcement of the file and its data, so that the content has
    // no owner when it is complete.
    b.db.prepare('UPDATE attachments SET deleted_at = 1 WHERE id = ?').run(id);
    await writeData(far, Buffer.from('abc'));
    for (const type of ['file-end', 'ping']) say({ type });
    await hear('pong');
    await vi.waitFor(() => expect(readdirSync(b.filesDir)).toEqual([storedFileName(own)]), WAIT_MS);
  });

  it('comes a second time when it was cleaned up here and is needed again', async () => {
    const { far, say, hear, a, b, id } = await asking();
    say({ type: 'file', id, sizeBytes: 3 });
    await writeData(far, Buffer.from('abc'));
    say({ type: 'file-end' });
    await until(() => b.files.kept);
    // Takes away the content and leaves the row, as a clean-up does.
    await b.fileStore.discard([id]);
    // A changed row is part of the next batch, and its arrival is what makes the link look for the
    // content again.
    a.db.prepare('UPDATE attachments SET version = 2').run();
    say({ type: 'batch', ...a.sync.changesSince(b.sync.received('a')) });
    expect(await hear('file-get')).toMatchObject({ id });
  });

  it('is swallowed to its end when its workspace stopped being shared after the request', async () => {
    const { far, say, hear, b, id } = await asking();
    // The request is already out, so the other device answers it in good faith.
    b.workspaces.update({ id: b.personalId, syncEnabled: false });
    say({ type: 'file', id, sizeBytes: 3 });
    say({ type: 'ping' });
    await hear('pong');
    // The link must still accept these frames. Treated as data without a file, they would end it
    // with LAN_PROTOCOL.
    await writeData(far, Buffer.from('abc'));
    for (const type of ['file-end', 'ping']) say({ type });
    await hear('pong');
    expect(await b.fileStore.has(id)).toBe(false);
  });

  it('of a workspace that is not shared is given to nobody, and comes once that is shared again', async () => {
    const [a, b] = [device('a'), device('b')];
    const id = await a.attach(Buffer.from('abc'));
    pull(b, a);
    a.workspaces.update({ id: a.personalId, syncEnabled: false });
    const { say, hear } = await scripted(a);
    // The second id has 150 characters and looks like a path. It gets the same answer as a real id
    // that is not shared, cut to its first 100 characters.
    for (const asked of [id, '../'.repeat(50)]) {
      say({ type: 'file-get', id: asked });
      expect(await hear('file-missing')).toMatchObject({ id: asked.slice(0, 100) });
    }
    pull(b, a);
    link(a, b);
    await until(() => a.sync.syncedAt('b'));
    // Switched on at b, although a had switched it off, so this change has to cross the link
    // before a may give the file.
    b.workspaces.update({ id: b.personalId, syncEnabled: true });
    await until(() => b.fileStore.has(id));
  });

  it('that is damaged, at its start or further on, does not keep the others from coming', async () => {
    const [a, b] = [device('a'), device('b')];
    // Overwrites 20 bytes in each of two stored files, one near its start and one far inside,
    // where part of the content may already have been sent when the damage shows.
    for (const place of [100, 200_000]) {
      const path = join(a.filesDir, storedFileName(await a.attach(randomBytes(300_000))));
      writeFileSync(path, readFileSync(path).fill(0, place, place + 20));
    }
    // The empty file is an edge case of its own, since it has no bytes to send.
    const sound = [await a.attach(Buffer.of()), await a.attach(Buffer.from('abc'))];
    link(a, b);
    await until(() => b.files.kept === 2);
    expect(readdirSync(b.filesDir).sort()).toEqual(sound.map(storedFileName).sort());
  });

  it('that is new is asked for before those that have been missing all along', async () => {
    const [a, b] = [device('a'), device('b')];
    for (const content of ['1', '2', '3']) await a.attach(Buffer.from(content));
    pull(b, a);
    // Added after the pull, so b does not know of it when the link starts and asks for one of the
    // three old files.
    const id = await a.attach(Buffer.from('mới'));
    const { say, hear } = await scripted(b, { timing: { ...timing, checkMs: 60_000 } });
    const old = await hear('file-get');
    say({ type: 'batch', ...a.sync.changesSince(b.sync.received('a')) });
    // Ends the open request and leaves two old files and the new one to choose from.
    say({ type: 'file-missing', id: old.id });
    expect(await hear('file-get')).toMatchObject({ id });
  });

  it('comes once to a device that joins two others', async () => {
    const [a, b, c] = [device('a'), device('b'), device('c')];
    for (let count = 0; count < 20; count++) await a.attach(randomBytes(300_000));
    link(a, b);
    await until(() => b.files.kept === 20);
    // Set up once b has everything, so the copying from a to b is not counted.
    const sent = [a, b].map(({ fileStore }) => vi.spyOn(fileStore, 'plain'));
    pull(c, a);
    link(c, a);
    link(c, b);
    await until(async () => (await c.files.missing()).length === 0 && c.files.kept >= 20);
    // Nobody waits for the last one to come over a link that may be slow.
    expect(sent.flatMap(({ mock }) => mock.calls).length).toBeLessThanOrEqual(21);
  });

  it.each<[string, (b: Device) => void]>([
    ['would not fit', (b) => vi.spyOn(b.fileStore, 'hasRoomFor').mockResolvedValueOnce(false)],
    [
      'found the disk full',
      (b) =>
        vi.spyOn(b.fileStore, 'put').mockRejectedValueOnce(Object.assign(new Error(), { code: 'ENOSPC' })),
    ],
  ])('that %s comes when there is room again', async (_, fill) => {
    // Only these two are replaced, so disk and streams go on working while the wait for free room
    // is skipped.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    const [a, b] = [device('a'), device('b')];
    const id = await a.attach(Buffer.from('abc'));
    // The failure is prepared for one call only, and the next attempt meets the real store.
    fill(b);
    link(a, b);
    // Each round moves the faked timers on by half a second. `advanceTimersByTime` returns `vi`,
    // which is truthy, so the check after it runs.
    await until(() => vi.advanceTimersByTime(500) && b.fileStore.has(id));
  });

  it.each<[string, (script: Awaited<ReturnType<typeof scripted>>, id: unknown) => void]>([
    ['does not have it', ({ say }, id) => say({ type: 'file-missing', id })],
    ['goes away', ({ far }) => far.destroy()],
  ])('comes from a third device when the one that sent its row %s', async (_, fail) => {
    const [a, b, c] = [device('a'), device('b'), device('c')];
    link(b, c);
    await until(() => b.sync.syncedAt('c'));
    const script = await scripted(b, { timing: { ...timing, checkMs: 60_000 } });
    const ids = [await a.attach(Buffer.from('1')), await a.attach(Buffer.from('2'))];
    // Gives c the contents without the rows, which have to reach it by way of b.
    for (const id of ids) await c.fileStore.put(id, a.fileStore.plain(id));
    script.say({ type: 'batch', ...a.sync.changesSince({}) });
    const { id } = await script.hear('file-get');
    // Until c has the rows it cannot offer the files, and b would have nobody to turn to.
    await until(async () => (await c.files.sendable(ids[0])) && c.files.sendable(ids[1]));
    fail(script, id);
    await until(() => b.fileStore.has(id as string));
    // In the first case the script may have been asked for the second file too. Closing it leaves
    // only c to provide that.
    script.far.destroy();
    await until(() => b.files.kept === 2);
  });

  it('reaches a device that asked for it before the one in between had it', async () => {
    const [a, b, c] = [device('a'), device('b'), device('c')];
    const id = await a.attach(Buffer.from('abc'));
    // Each pair is the receiver and the giver. Afterwards the three devices share the row, but
    // only a has the content, since `pull` carries no files.
    for (const [to, from] of [
      [b, a],
      [c, b],
      [a, b],
      [b, c],
      [a, b],
      [b, a],
      [c, b],
    ])
      pull(to!, from!);
    const { ends } = link(b, c);
    // `ends[1]` belongs to c, so this waits until b has told it that the file is not there.
    await new Promise((resolve) =>
      ends[1].on('data', (bytes) => bytes.includes('file-missing') && resolve(0)),
    );
    // Now b gets the file. As c has already had its refusal, it must learn of the arrival and ask
    // again.
    link(a, b);
    await until(() => c.fileStore.has(id));
  });
});
