/*
 * Drives the frame writers and FrameReader over a linked pair of streams. Where open is used, the
 * reader listens on the near end and the test writes to the far one, through the writers or as
 * handmade bytes that may be malformed or cut short. Some tests yield turns of the event loop so
 * that the streams can deliver.
 */
import { setImmediate as nextTurn } from 'node:timers/promises';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { FrameReader, MAX_DATA, writeBatch, writeData, writeMessage } from './frames';
import { streamPair } from './test-streams';

const WAIT_MS = 25_000;

function open() {
  const [near, far] = streamPair();
  return { near, far, reader: new FrameReader(near) };
}

/**
 * A length passed explicitly can make the header lie about the body. The default counts bytes, not
 * characters: 'ệ' has three.
 */
function frame(type: number, body: string, length = Buffer.byteLength(body)): Buffer {
  const header = Buffer.of(type, 0, 0, 0, 0);
  header.writeUInt32BE(length, 1);
  return Buffer.concat([header, Buffer.from(body)]);
}

const fails = (promise: Promise<unknown>, code: string) => expect(promise).rejects.toMatchObject({ code });

describe('frames', () => {
  it('are written as type, length and body, with bytes as base64', async () => {
    const [near, far] = streamPair();
    const pieces: Buffer[] = [];
    far.on('data', (piece) => pieces.push(piece));
    writeMessage(near, { type: 'ệ', tag: Buffer.of(0, 1, 2), none: new Uint8Array() });
    await writeData(near, Buffer.from('ab'));
    const text = '{"type":"ệ","tag":{"$bytes":"AAEC"},"none":{"$bytes":""}}';
    await nextTurn();
    expect(Buffer.concat(pieces)).toEqual(Buffer.concat([frame(0, text), frame(1, 'ab')]));
  });

  it.each([1, 7, 1_000])('are read from pieces of %i bytes', async (size) => {
    const { far, reader } = open();
    const bytes = Buffer.concat([
      frame(0, '{"type":"ệ","in":[{"$bytes":"AAEC"}]}'),
      frame(1, ''),
      frame(1, 'ab'),
    ]);
    // Pieces of one byte split both the header and the three bytes of 'ệ', so decoding has to wait
    // for the whole body; 1,000 puts all three frames into one piece.
    for (let start = 0; start < bytes.length; start += size) far.write(bytes.subarray(start, start + size));
    expect(await reader.message('ệ', WAIT_MS)).toEqual({ type: 'ệ', in: [Buffer.of(0, 1, 2)] });
    expect(await reader.next(WAIT_MS)).toEqual({ data: Buffer.of() });
    expect(await reader.next(WAIT_MS)).toEqual({ data: Buffer.from('ab') });
  });

  // Both oversized cases send a header without a body, so the refusal has to come from the
  // declared length alone.
  it.each([
    ['an unknown type', frame(2, '')],
    ['the header of too long a message', frame(0, '', 65_537)],
    ['the header of too much data', frame(1, '', MAX_DATA + 1)],
    ['a message that is no JSON', frame(0, '{')],
    ['a message that is no object', frame(0, 'null')],
  ])('end the connection with %s', async (_, bytes) => {
    const { near, far, reader } = open();
    far.write(bytes);
    await fails(reader.next(WAIT_MS), 'LAN_PROTOCOL');
    expect(near.destroyed).toBe(true);
  });

  it('that are too large are not written, unless they are batches', async () => {
    const { far, reader } = open();
    // 22,000 characters of three bytes make 66,000 bytes, above the 65,536 of an ordinary message
    // but below the 100,000 that the reader is raised to.
    const message = { type: 'batch', text: 'ệ'.repeat(22_000) };
    expect(() => writeMessage(far, message)).toThrow('Message too large');
    reader.maxMessage = 100_000;
    await writeBatch(far, message);
    expect(await reader.next(WAIT_MS)).toEqual({ message });
  });

  it.each([
    [{ type: 'error', code: 'DISK_FULL' }, 'DISK_FULL'],
    [{ type: 'error', code: 'LAN_BUSY' }, 'LAN_BUSY'],
    [{ type: 'error', code: 'WRONG_SECRET' }, 'LAN_PROTOCOL'],
    [{ type: 'hello' }, 'LAN_PROTOCOL'],
  ])('turn %o into %s for one who waits for another message', async (message, code) => {
    const { far, reader } = open();
    writeMessage(far, message);
    await fails(reader.message('pair', WAIT_MS), code);
  });

  it('are not lost to a time limit, nor to an end in the middle of the next one', async () => {
    const { far, reader } = open();
    await fails(reader.next(1), 'LAN_TIMEOUT');
    // The second header announces two bytes and one comes, so that frame never completes; the
    // queued 'ab' is still handed out before the failure.
    far.write(Buffer.concat([frame(1, 'ab'), frame(1, 'c', 2)]));
    far.destroy();
    await nextTurn();
    expect(await reader.next(WAIT_MS)).toEqual({ data: Buffer.from('ab') });
    await fails(reader.next(WAIT_MS), 'LAN_UNREACHABLE');
  });

  it('may take long where that is allowed, as long as more of them arrives', async () => {
    // setImmediate stays real, since nextTurn needs it to let the streams deliver.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    const { far, reader } = open();
    async function* pass(bytes: Buffer) {
      for (const byte of bytes) {
        far.write(Buffer.of(byte));
        await nextTurn();
        await vi.advanceTimersByTimeAsync(900);
        yield;
      }
    }
    // The frame has 11 bytes, one every 900 ms, so it takes 9,900 ms in all, but each wait of
    // 1,000 ms sees at least one byte and is renewed.
    const slow = reader.next(1_000, { inPieces: true });
    for await (const _ of pass(frame(1, 'chậm')));
    expect(await slow).toEqual({ data: Buffer.from('chậm') });

    // Six of seven bytes come. The handler is attached before time moves, so the rejection never
    // goes unhandled.
    const cutShort = fails(reader.next(1_000, { inPieces: true }), 'LAN_TIMEOUT');
    for await (const _ of pass(frame(1, 'a', 2)));
    await vi.advanceTimersByTimeAsync(2_000);
    await cutShort;

    const impatient = fails(reader.next(1_000), 'LAN_TIMEOUT');
    await vi.advanceTimersByTimeAsync(1_000);
    await impatient;
  });

  it.each(['near', 'far'] as const)(
    'that nobody reads block the writer, until the %s end closes',
    async (end) => {
      const ends = open();
      let written = 0;
      const flood = async () => {
        for (; written < 100; written++) await writeData(ends.far, Buffer.alloc(MAX_DATA));
      };
      const flooding = flood();
      // Nobody calls next, so the reader pauses its stream at four queued frames and the buffers
      // fill until writeData waits for a drain.
      for (let turn = 0; turn < 20; turn++) await nextTurn();
      expect(written).toBeLessThan(10);
      ends[end].destroy();
      await fails(flooding, 'LAN_UNREACHABLE');
      await fails(writeData(ends.far, Buffer.of()), 'LAN_UNREACHABLE');
    },
  );
});
