/*
 * Runs several computers in one process and lets them talk over the loopback address, to check
 * pairing, discovery, syncing and the sending of a workspace. Some tests use the services of both
 * sides; others speak the protocol by hand through a bare TLS socket, to send what a well-behaved
 * computer would not. Work goes on in the background after most calls, so tests wait for an event
 * or poll for a state instead of expecting it at once. A listener has to be in place before the
 * step that sets off its event.
 */
import { createHash, randomBytes } from 'node:crypto';
import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { connect } from 'node:tls';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import type { LanProgress } from '../../shared/records/lan';
import { CURRENT_SCHEMA_VERSION } from '../database/migrator';
import { insertRecord } from '../database/records';
import { type Credentials, createIdentity, fingerprintOf } from '../lan/certificate';
import { startCpace } from '../lan/cpace';
import { FrameReader, type LanMessage, MAX_DATA, writeData, writeMessage } from '../lan/frames';
import type { LanOptions } from '../lan/lan-service';
import { contentOf } from '../sync/test-devices';
import { type Computer, isLinked, LOOPBACK, openComputer, pairComputers, until } from './test-computers';

const WAIT_MS = 25_000;
/**
 * A test that passes its own linkTiming to computer() replaces this object whole, since the
 * options are spread shallowly over it.
 */
const linkTiming = { checkMs: 10, pingMs: 15_000, idleMs: 45_000 };

/**
 * The cleanup closes the computer first and looks at its errors afterwards, so an error noted
 * during closing fails the test as well.
 */
async function computer(name: string, options?: LanOptions): Promise<Computer> {
  const opened = await openComputer(name, { linkTiming, ...options });
  onTestFinished(async () => {
    await opened.close();
    expect(opened.errors).toEqual([]);
  });
  return opened;
}

const two = () => Promise.all([computer('Văn phòng'), computer('Laptop')]);

/**
 * The office comes first in the result, although it is the second argument of pairComputers. Tests
 * that destructure the pair rely on this order.
 */
async function twoPaired() {
  const [office, laptop] = await two();
  await pairComputers(laptop, office);
  return [office, laptop] as const;
}

const personalOf = ({ lan }: Computer) => lan.sync.personalId()!;
const addTask = (on: Computer, title: string) =>
  on.services.tasks.create({ workspaceId: personalOf(on), title }).id;
/**
 * Plain byte order, not the Vietnamese alphabet: "N" is a single byte below 0x80 and "Đ" starts
 * with 0xC4, so "Nộp thuế" sorts before "Đi chợ".
 */
const titles = ({ services }: Computer) =>
  services.db.prepare<string>('SELECT title FROM tasks ORDER BY title').pluck().all();
/**
 * Compares the serialised contents, so the order of rows and of keys has to agree too, not just
 * the values.
 */
const inStep = (a: Computer, b: Computer) =>
  until(() => JSON.stringify(contentOf(a.services.db)) === JSON.stringify(contentOf(b.services.db)));
/**
 * The callback adds the attachments row from the fields that the file store hands over, tied to
 * the task. The result serves as the file's id.
 */
const attach = ({ services: { fileStore, db } }: Computer, taskId: string, content: Buffer) =>
  fileStore.addContent('a.pdf', content, (file) => insertRecord(db, 'attachments', { ...file, taskId }, 1));
/**
 * Returns the assertion as a promise. It has to be awaited or joined with others, or a failure
 * would not belong to the test.
 */
const fails = (promise: Promise<unknown>, code: string) => expect(promise).rejects.toMatchObject({ code });

/** A connection that says only what the test makes it say. */
function call(to: Computer, credentials?: Credentials) {
  // The certificates are made by the devices themselves, so Node's check against known authorities
  // would refuse them. Without credentials the spread adds nothing, and the caller shows no
  // certificate at all.
  const socket = connect({ host: LOOPBACK, port: to.place.port, rejectUnauthorized: false, ...credentials });
  onTestFinished(() => void socket.destroy());
  const reader = new FrameReader(socket);
  return { socket, answer: (type: string) => reader.message(type, WAIT_MS) };
}

/**
 * Goes through the hello in both directions before it sends the request. With null it stops there
 * and leaves the connection open. The default identity is made anew at each call, so two calls
 * without credentials are two different strangers.
 */
async function greet(to: Computer, request: LanMessage | null, credentials = createIdentity(Date.now())) {
  const caller = call(to, credentials);
  // The id has to be the fingerprint of the certificate shown in the handshake; a hello under
  // another id is refused with LAN_PROTOCOL, as a test below checks.
  writeMessage(caller.socket, { type: 'hello', v: 1, id: fingerprintOf(credentials.cert), name: 'Lạ' });
  await caller.answer('hello');
  if (request) writeMessage(caller.socket, request);
  return caller;
}

describe('pairing', () => {
  it('takes the right code after a wrong one, the same digits on both screens, and a yes', async () => {
    const [office, laptop] = await two();
    const { code } = await office.lan.setVisible({ visible: true });
    // One wrong attempt must not use up the code: the same one is taken right afterwards.
    await fails(laptop.lan.pair({ ...office.place, code: 'sai mã' }), 'LAN_WRONG_CODE');

    // Both listeners are set before pairing begins, so neither event can slip by unheard.
    const shown = Promise.all([office.next('lan:request'), laptop.next('lan:pairing')]);
    const pairing = laptop.lan.pair({ ...office.place, code: code! });
    const [request, comparison] = await shown;
    expect(comparison).toEqual({ name: 'Văn phòng', sas: expect.stringMatching(/^\d{3} \d{3}$/) });
    // Spreading the laptop's event in here demands the same digits on the office's side. The name
    // is then overridden, because each screen shows the other device's name.
    expect(request).toMatchObject({ ...comparison, kind: 'pair', name: 'Laptop' });
    // The code alone stores nothing; the device is added after the yes.
    expect(office.lan.state().devices).toEqual([]);

    office.lan.answer({ requestId: request.requestId, accept: true });
    expect((await pairing).device).toMatchObject({ id: office.lan.store.id, isTrusted: true });
    await until(() => isLinked(office, laptop) && isLinked(laptop, office));
    // A request can be answered once. The second answer throws at once and not through a promise,
    // hence the function around it.
    expect(() => office.lan.answer({ requestId: request.requestId, accept: true })).toThrow(
      'The request is over',
    );
  });

  it('takes a password however its letters are composed, and stores nothing after a no', async () => {
    const [office, laptop] = await two();
    await office.lan.setVisible({ visible: true, password: ' mật khẩu dài ' });
    void office.next('lan:request').then(({ requestId }) => office.lan.answer({ requestId, accept: false }));
    // The password was set with spaces around it and composed letters, and is entered here without
    // the spaces and decomposed. LAN_REJECTED instead of LAN_WRONG_CODE shows that it matched and
    // that the no ended the attempt.
    await fails(laptop.lan.pair({ ...office.place, code: 'mật khẩu dài'.normalize('NFD') }), 'LAN_REJECTED');
    expect([office.lan.state().devices, laptop.lan.state().devices]).toEqual([[], []]);
    expect(await office.lan.setVisible({ visible: false })).toMatchObject({ isListening: false, code: null });
  });

  it('takes the question off the screen when the one who asks leaves', async () => {
    const [office, laptop] = await two();
    const { code } = await office.lan.setVisible({ visible: true });
    const pairing = laptop.lan.pair({ ...office.place, code: code! });
    const { requestId } = await office.next('lan:request');
    // Has to be registered before the laptop goes away. The end of a question comes through the
    // same event as the question, with the same requestId and done set.
    const ended = office.next('lan:request');
    laptop.lan.dispose();
    await fails(pairing, 'LAN_UNREACHABLE');
    expect(await ended).toEqual({ requestId, done: true });
  });

  it('is refused by a device that is hidden or locked, which can still be found', async () => {
    const [[office], other] = await Promise.all([twoPaired(), computer('Khác')]);
    // The office is paired but not visible, so it is the hidden state that refuses here, whatever
    // the code is.
    await fails(other.lan.pair({ ...office.place, code: '000000' }), 'LAN_NOT_PAIRABLE');
    const { code } = await office.lan.setVisible({ visible: true });
    await office.session.vault.setPassword(undefined, 'mật khẩu');
    await office.session.lock();
    // The code is the right one and the office is visible, so the lock alone is the reason for the
    // refusal.
    await fails(other.lan.pair({ ...office.place, code: code! }), 'LOCKED');
    expect(await other.lan.probe(office.place)).toMatchObject({ name: 'Văn phòng', isTrusted: false });
  });
});

describe('finding devices', () => {
  it('works by a search and by a scan, also for one that had to take another port', async () => {
    // A plain socket occupies a free UDP port first, so the office cannot take it for discovery.
    // It still becomes visible, with isDiscoverable false, and calling setVisible again once the
    // port is free puts that right.
    const udp = createSocket('udp4');
    await once(udp.bind(0), 'listening');
    const discoveryPort = udp.address().port;
    const office = await computer('Văn phòng', { discoveryPort });
    expect(await office.lan.setVisible({ visible: true })).toMatchObject({ isDiscoverable: false });
    await once(udp.close(), 'close');
    expect(await office.lan.setVisible({ visible: true })).toMatchObject({ isDiscoverable: true });

    // Is given the port on which the office already listens, so that it has to move to another one
    // when it becomes visible itself at the end of the test.
    const laptop = await computer('Laptop', { discoveryPort, port: office.place.port });
    const found = [
      { ...office.place, id: office.lan.store.id, name: 'Văn phòng', pairable: true, isTrusted: false },
    ];
    // Both give a device little time, which a busy machine may miss.
    await expect.poll(() => laptop.lan.discover(), { timeout: WAIT_MS }).toEqual({ devices: found });
    // The office does not list itself, and the laptop has not been made visible yet.
    expect(await office.lan.discover()).toEqual({ devices: [] });
    await expect
      .poll(() => laptop.lan.scan(), { timeout: WAIT_MS })
      .toMatchObject({
        devices: found,
        total: 1,
        scanned: 1,
        isTimedOut: false,
      });
    expect((await laptop.lan.setVisible({ visible: true })).self.port).not.toBe(office.place.port);
  });

  it('calls neither the Internet nor itself', async () => {
    const office = await computer('Văn phòng');
    await office.lan.setVisible({ visible: true });
    await fails(office.lan.probe({ address: '203.0.113.7' }), 'LAN_NOT_LOCAL');
    // Its own address is local and does answer, so this call fails on the protocol and not on the
    // address.
    await fails(office.lan.probe(office.place), 'LAN_PROTOCOL');
  });
});

describe('a stranger', () => {
  async function visible(password?: string) {
    const office = await computer('Văn phòng');
    await office.lan.setVisible({ visible: true, password });
    return office;
  }

  it('gets no link and cannot offer anything, not even under the id of a paired device', async () => {
    const [office, laptop] = await twoPaired();
    // The schema is the current one, so that the missing trust is the reason for the refusal and
    // not a difference of versions.
    const link = await greet(office, { type: 'link', schema: CURRENT_SCHEMA_VERSION });
    await fails(link.answer('link'), 'LAN_NOT_TRUSTED');
    await fails((await greet(office, { type: 'offer' })).answer('answer'), 'LAN_NOT_TRUSTED');
    await fails((await greet(office, { type: 'pull' })).answer('batch'), 'LAN_UNREACHABLE');
    // Built with call() because greet() would state the true fingerprint. Here the laptop's id
    // stands beside a certificate that is not the laptop's.
    const impostor = call(office, createIdentity(Date.now()));
    writeMessage(impostor.socket, { type: 'hello', v: 1, id: laptop.lan.store.id });
    await fails(impostor.answer('hello'), 'LAN_PROTOCOL');
  });

  it.each([
    ['without a certificate', (office: Computer) => call(office), 'LAN_PROTOCOL'],
    ['with a senseless request', (office: Computer) => greet(office, { type: 'bye' }), 'LAN_UNREACHABLE'],
  ])('%s is cut off, and what it keeps sending is not taken in', async (_, visit, code) => {
    const { socket, answer } = await visit(await visible());
    // Otherwise Node would end the writing side as soon as the other side ends, and the flood
    // would stop by itself without showing that it was cut off.
    socket.allowHalfOpen = true;
    // After greet() the hello has already been read, so waiting for a second one just catches how
    // the connection ends.
    const refusal = fails(answer('hello'), code);
    let sent = 0;
    const flood = async () => {
      // The loop has no end of its own; it stops when a write fails. A block is counted after its
      // write has gone through.
      for (; ; sent += MAX_DATA) await writeData(socket, Buffer.alloc(MAX_DATA));
    };
    await Promise.all([refusal, fails(flood(), 'LAN_UNREACHABLE')]);
    // No more than the buffers of the system hold.
    expect(sent).toBeLessThan(32 * 1024 * 1024);
  });

  it('gets no ninth connection at once, and no 31st in a minute', async () => {
    const office = await visible();
    const credentials = createIdentity(Date.now());
    // The start of a minute, so that the whole test lies in one.
    office.clock.aheadMs = -(Date.now() % 60_000);
    // Eight callers say hello and then stay, which fills the places for connections at one time.
    const held = await Promise.all(Array.from({ length: 8 }, () => greet(office, null, credentials)));
    await fails(greet(office, null, credentials), 'LAN_UNREACHABLE');
    for (const { socket, answer } of held) {
      // Each one leaves and waits until its connection is really over. Without that, the next
      // visits could still meet eight open ones and be refused for the wrong reason.
      writeMessage(socket, { type: 'bye' });
      await fails(answer('none'), 'LAN_UNREACHABLE');
    }
    const visit = async () =>
      fails((await greet(office, { type: 'link' }, credentials)).answer(''), 'LAN_NOT_TRUSTED');
    // The count goes from 8 to 29, which makes 22 visits. With the eight held before, that is 30
    // in this minute, so the next is the 31st. The refused ninth does not count.
    for (let count = 8; count < 30; count++) await visit();
    await fails(greet(office, null, credentials), 'LAN_UNREACHABLE');
    // Moves the clock into the next minute, where counting starts again, without waiting for it.
    office.clock.aheadMs += 60_000;
    await visit();
  });

  it('tests five passwords and no more, however many attempts it holds open', async () => {
    const office = await visible('mật khẩu dài');
    const [sid, none] = [randomBytes(16), Buffer.of()];
    // Made without knowing the password. One share does for all attempts, since none of them gets
    // as far as proving anything.
    const request = { type: 'pair', sid, share: startCpace({ prs: none, ci: none, sid, ad: none }).share };
    const attempts = [];
    for (let count = 0; count < 5; count++) attempts.push(await greet(office, request));
    for (const { answer } of attempts) await answer('pair');
    // The sixth is refused while the five are still open, so an attempt counts from its start and
    // not from its failure.
    await fails((await greet(office, request)).answer('pair'), 'LAN_LOCKED_OUT');
    for (const { socket } of attempts) socket.destroy();
    await until(() => office.lan.state().lockedUntil);
  });
});

describe('paired computers', () => {
  it('share tasks, files and the focus timer, also through a third one between them', async () => {
    const [[office, laptop], home] = await Promise.all([twoPaired(), computer('Nhà')]);
    // Home is paired with the laptop alone, so what the office and home exchange has to pass
    // through the laptop.
    await pairComputers(home, laptop);
    const taskId = addTask(office, 'Nộp thuế');
    addTask(home, 'Đi chợ');
    const content = randomBytes(3_000_000);
    const fileId = await attach(office, taskId, content);
    await until(() => home.services.fileStore.has(fileId));
    await inStep(office, home);
    expect(titles(home)).toEqual(['Nộp thuế', 'Đi chợ']);
    expect((await home.services.fileStore.read(fileId)).equals(content)).toBe(true);

    // Without its content, a file is still on its way where its row came from elsewhere, and damaged where it was added.
    for (const [{ services }, code] of [
      [home, 'FILE_NOT_ARRIVED'],
      [office, 'FILE_CORRUPTED'],
    ] as const) {
      // Takes away the content but leaves the row, which is the state that the two error codes
      // tell apart.
      await services.fileStore.discard([fileId]);
      await fails(services.fileStore.read(fileId), code);
    }

    office.services.focus.linkTask({ taskId });
    office.services.focus.start();
    await until(() => laptop.services.focus.state().status === 'running');
    // Each computer has its own id for the personal workspace, so the timer must arrive under the
    // laptop's id and not the office's.
    expect(laptop.services.focus.timer).toMatchObject({ taskId, workspaceId: personalOf(laptop) });
  });

  it('get back what a restore undid, and send what is done after it', async () => {
    const [office, laptop] = await twoPaired();
    const backup = join(office.session.paths.root, 'a.qorbackup');
    await inStep(office, laptop);
    await office.services.backup.writeTo(backup);
    // Each round creates a task and then renames it, after the backup was written. The restore
    // takes these 30 tasks away from the office again.
    for (let count = 0; count < 30; count++)
      laptop.services.tasks.update({ id: addTask(laptop, '-'), title: 'Cũ' });
    await inStep(office, laptop);
    const { epoch } = office.lan.sync;

    await office.session.restore.select(backup);
    await office.session.restore.verify({ recoveryKey: office.recoveryKey });
    await office.session.applyRestore();
    addTask(office, 'Mới');
    // The restored data must go out under a new epoch, or the laptop would take the office's later
    // changes for ones it already has.
    expect(office.lan.sync.epoch).not.toBe(epoch);
    await until(async () => {
      // The laptop may not have noticed yet that the old link is gone, and the next dial would be 15 s away.
      await office.lan.start();
      // The 30 tasks that come back from the laptop and the one added after the restore.
      return titles(office).length === 31;
    });
    await inStep(office, laptop);
  });

  it('stay in step behind a closed window, where a question waits for the password', async () => {
    const [office, laptop] = await twoPaired();
    await office.session.vault.setPassword(undefined, 'mật khẩu');
    // Closes the window's side alone: unlike after lock(), the link stays and tasks still arrive.
    await office.session.lockWindow();
    const heard: string[] = [];
    // Replaces emit to record whatever would reach the window. The comparison is always true, as
    // push returns the new length. Listeners on these events hear nothing from here on, so the
    // question is read from the state.
    office.events.emit = (event) => heard.push(String(event)) > 0;
    addTask(laptop, 'Nộp thuế');
    await until(() => titles(office).length === 1);
    const { code } = await office.lan.setVisible({ visible: true });
    const other = await computer('Khác');
    const pairing = other.lan.pair({ ...office.place, code: code! });
    await until(() => office.lan.state().questions.length);
    expect(heard).toEqual([]);
    await office.session.unlock({ password: 'mật khẩu' });
    const [question] = office.lan.state().questions;
    expect(question).toMatchObject({ kind: 'pair', name: 'Khác' });
    office.lan.answer({ requestId: question!.requestId, accept: true });
    await pairing;
  });

  it('part while a screen is locked, and for good when one forgets the other', async () => {
    const [office, laptop] = await twoPaired();
    await office.session.vault.setPassword(undefined, 'mật khẩu');
    await office.session.lock();
    await until(() => !isLinked(laptop, office) && !isLinked(office, laptop));
    await office.session.unlock({ password: 'mật khẩu' });
    await office.lan.start();
    await until(() => isLinked(laptop, office) && isLinked(office, laptop));

    await office.lan.forget({ id: laptop.lan.store.id });
    await until(() => !isLinked(laptop, office));
    // Hidden and without a paired device, the office has no reason left to listen.
    expect(office.lan.state()).toMatchObject({ isListening: false, devices: [] });
    // What was received from the laptop is forgotten too, so a later pairing starts from the
    // beginning.
    expect(office.lan.sync.received(laptop.lan.store.id)).toEqual({ epoch: '', since: 0 });

    await until(() => laptop.lan.state().devices[0]?.problem === 'removed');
    await office.lan.setVisible({ visible: true });
    expect(await laptop.lan.probe(office.place)).toMatchObject({ isTrusted: false });
    await pairComputers(laptop, office);
    // Pairing again clears the problem on the existing entry; the array must hold exactly one
    // device, so no second one was added.
    expect(laptop.lan.state().devices).toMatchObject([{ problem: null }]);
  });

  it('part also where a full disk keeps the one that is forgotten from noting it', async () => {
    const [office, laptop] = await twoPaired();
    // Writing down the removal fails here, yet the link has to go all the same.
    vi.spyOn(laptop.lan.store, 'remember').mockRejectedValue(new Error('no space'));
    await office.lan.forget({ id: laptop.lan.store.id });
    await until(() => !isLinked(laptop, office));
  });

  it('get no link when one is forgotten while it is being dialled', async () => {
    // They trust each other without having paired, so no other call or link is in the way.
    const [office, laptop] = await two();
    const { id } = laptop.lan.store;
    await laptop.lan.store.remember({ id: office.lan.store.id, name: '', ...office.place }, { isNew: true });
    await laptop.lan.start();
    await office.lan.store.remember({ id, name: '', ...laptop.place }, { isNew: true });
    let wasAccepted = false;
    // The link may last too briefly for polling to see it, so a listener notes whether it ever
    // existed. Without this, the wait below could end before any link was made.
    laptop.events.on('lan:changed', () => {
      wasAccepted ||= isLinked(laptop, office);
    });
    await office.lan.start();
    await office.lan.forget({ id });
    await until(() => wasAccepted && !isLinked(laptop, office));
    expect(office.lan.sync.syncedAt(id)).toBeNull();
    // It was not linked any more, so it learns of it when it calls, here at the port where the office listens now.
    await office.lan.setVisible({ visible: true });
    await laptop.lan.store.remember({ id: office.lan.store.id, name: '', ...office.place });
    await until(async () => {
      await laptop.lan.start();
      return laptop.lan.state().devices[0]?.problem === 'removed';
    });
  });

  it('find each other again when neither is where the other one last saw it', async () => {
    const office = await computer('Văn phòng');
    await office.lan.setVisible({ visible: true });
    const laptop = await computer('Laptop', { port: office.place.port });
    await pairComputers(laptop, office);
    // Both sides lose the other's place, so neither can simply dial the old one. Locking then
    // breaks the present link and forces a new search.
    for (const [on, other] of [
      [office, laptop],
      [laptop, office],
    ] as const) {
      // Not an address of the own network, so nothing goes there.
      await on.lan.store.remember({ id: other.lan.store.id, name: '', address: '203.0.113.7', port: null });
    }
    await laptop.session.vault.setPassword(undefined, 'mật khẩu');
    await laptop.session.lock();
    await until(() => !isLinked(laptop, office) && !isLinked(office, laptop));
    await laptop.session.unlock({ password: 'mật khẩu' });
    await laptop.lan.start();
    await until(() => isLinked(laptop, office) && isLinked(office, laptop));
    // The place that was found is written back in the store over the useless one.
    expect(laptop.lan.store.find(office.lan.store.id)).toMatchObject(office.place);
  });

  it('say so when their versions differ', async () => {
    const [office, laptop] = await twoPaired();
    // With the laptop's own credentials the caller is trusted, so the old schema is the one thing
    // left to refuse.
    const { answer } = await greet(office, { type: 'link', schema: 1 }, laptop.lan.store.credentials);
    await fails(answer('link'), 'LAN_VERSION');
    expect(office.lan.state().devices).toMatchObject([{ problem: 'version' }]);
  });
});

describe('a workspace that is sent', () => {
  // Must be called before the offer is sent, as it waits for the next request. It gives that
  // request back, so a test can check what the user was shown.
  const answerWith = (on: Computer, accept: boolean) =>
    on.next('lan:request').then((request) => {
      on.lan.answer({ requestId: request.requestId, accept });
      return request;
    });
  const leftOver = ({ session }: Computer) =>
    readdirSync(session.paths.temp).filter((name) => name.includes('lan-'));

  /** The workspace isn't shared, so its file is on one of them alone. */
  async function twoWithProject() {
    const [office, laptop] = await twoPaired();
    const { workspaces, tasks } = office.services;
    const workspaceId = workspaces.create({ name: 'Dự án', kind: 'project', color: 'blue' }).id;
    // With syncing on, the workspace could reach the laptop by itself, and the test could not tell
    // what the sending did.
    workspaces.update({ id: workspaceId, syncEnabled: false });
    const taskId = tasks.create({ workspaceId, title: 'Bàn giao' }).id;
    const fileId = await attach(office, taskId, randomBytes(900_000));
    const send = () => office.lan.sendWorkspace({ deviceId: laptop.lan.store.id, workspaceId });
    return { office, laptop, workspaceId, fileId, send };
  }

  it('is added beside the others after a yes, and leaves nothing behind after a no', async () => {
    const { office, laptop, workspaceId, send } = await twoWithProject();

    const asked = answerWith(laptop, false);
    expect(await send()).toEqual({ isAccepted: false });
    expect(await asked).toMatchObject({ kind: 'offer', name: 'Văn phòng', workspaceName: 'Dự án' });
    expect(titles(laptop)).toEqual([]);

    const progress: LanProgress[] = [];
    office.events.on('lan:progress', (step) => progress.push(step));
    const received = laptop.next('lan:received');
    void answerWith(laptop, true);
    expect(await send()).toEqual({ isAccepted: true });
    // The import gives the workspace an id of its own, so it stands beside the others as a copy.
    expect((await received).workspaceId).not.toBe(workspaceId);
    // Just the last two steps are compared, as the number of steps before them is not fixed.
    expect([titles(laptop), progress.slice(-2)]).toEqual([['Bàn giao'], [{ percent: 100 }, { done: true }]]);
    await until(() => leftOver(office).length + leftOver(laptop).length === 0);

    await laptop.lan.setReceive({ receive: false });
    await fails(send(), 'LAN_NOT_RECEIVING');
  });

  it('comes without a file that the sender lacks, and both hear of it', async () => {
    const { office, laptop, fileId, send } = await twoWithProject();
    await office.services.fileStore.discard([fileId]);
    const received = laptop.next('lan:received');
    void answerWith(laptop, true);
    // The sender counts the file as missing and the receiver as damaged, but the workspace itself
    // is accepted.
    expect(await send()).toEqual({ isAccepted: true, missingFiles: 1 });
    expect(await received).toMatchObject({ damagedFiles: 1 });
  });

  const sha256 = createHash('sha256').update('abc').digest('hex');
  // Each case spoils one field of an otherwise valid offer of the three bytes "abc". The last one
  // spoils nothing, so it gets through the transfer and fails because the bytes are no backup.
  it.each([
    ['larger than 4 GiB', { sizeBytes: 4 * 1024 ** 3 + 1 }, 'LAN_TOO_LARGE'],
    ['under a short passphrase', { passphrase: 'ngắn' }, 'LAN_PROTOCOL'],
    ['longer than it was said to be', { sizeBytes: 2 }, 'LAN_PROTOCOL'],
    ['with another digest', { sha256: '00' }, 'LAN_PROTOCOL'],
    ['that is no backup', {}, 'BACKUP_INVALID'],
  ])('is refused when it is %s', async (_, spoilt, code) => {
    const [office, laptop] = await twoPaired();
    void answerWith(office, true);
    const fields = { workspaceName: 'W', sizeBytes: 3, passphrase: 'x'.repeat(16), sha256, ...spoilt };
    const { socket, answer } = await greet(
      office,
      { type: 'offer', ...fields },
      laptop.lan.store.credentials,
    );
    // A refusal may come in place of the answer or later in place of done, so the exchange is one
    // promise that fails at either wait.
    const send = async () => {
      await answer('answer');
      await writeData(socket, Buffer.from('abc'));
      // Repeats the digest from the offer, also the spoilt one. The two statements agree, so the
      // mismatch shows only against the bytes received.
      writeMessage(socket, { type: 'end', sha256: fields.sha256 });
      await answer('done');
    };
    await fails(send(), code);
  });
});
