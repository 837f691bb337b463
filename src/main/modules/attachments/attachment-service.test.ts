/*
 * Exercises the files of tasks from the copy made on adding to the view shown in the window. Each
 * test opens its own office with one task and a file store, writes source files to a folder and
 * hands their paths to the service. The view tests watch the one layout kept for each store: they
 * count reads, compare results by identity or make a read fail to tell a kept answer from a new
 * one.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { DomainError, ErrorCode } from '@qor/core/errors';
import { OfficeArchive } from '@qor/office/archive';
import { describe, expect, it, onTestFinished, vi } from 'vitest';
import { openTestFiles } from '../test-files';
import { openTestOffice } from '../test-office';

function openTask() {
  const office = openTestOffice('2024-03-15T10:00');
  const taskId = office.tasks.create({ workspaceId: office.workspaceId, title: 'Việc' }).id;
  return { ...office, ...openTestFiles(office), taskId };
}

it('keeps a copy of a file with its task, and gives it out again', async () => {
  const { attachments, taskId, tasks, write, folder, setClock } = openTask();
  const first = await attachments.add(taskId, write('một.txt', 'nội dung'));
  setClock('2024-03-15T11:00');
  const second = await attachments.add(taskId, write('hai.txt'));
  expect(attachments.list({ taskId }).map(({ fileName }) => fileName)).toEqual(['một.txt', 'hai.txt']);

  // The service gives the name to offer, and the caller chooses the full path to save to.
  const copy = join(folder('out'), attachments.exportFile(first.id).fileName);
  await attachments.saveAs(first.id, copy);
  expect(readFileSync(copy, 'utf8')).toBe('nội dung');

  await attachments.remove(second);
  expect(attachments.list({ taskId })).toHaveLength(1);
  // Removal and second addition both happened at 11:00. The order of insertion breaks the tie, so
  // the removal comes first.
  expect(tasks.history({ id: taskId })[0]).toMatchObject({
    action: 'attachment_removed',
    oldValue: 'hai.txt',
  });
  expect(tasks.history({ id: taskId })[1]).toMatchObject({ action: 'attachment_added', newValue: 'hai.txt' });
});

it('refuses folders and removed tasks', async () => {
  const { attachments, taskId, tasks, write, folder } = openTask();
  await expect(attachments.add(taskId, folder('source'))).rejects.toMatchObject({ code: 'VALIDATION' });
  const kept = await attachments.add(taskId, write('a.txt'));
  tasks.remove({ id: taskId });
  await expect(attachments.add(taskId, write('a.txt'))).rejects.toThrow('task not found');
  // An attachment can't be taken from a removed task, and the refusal comes before anything is
  // deleted: the list below still has it.
  await expect(attachments.remove(kept)).rejects.toThrow('task not found');
  expect(attachments.list({ taskId })).toHaveLength(1);
});

describe('the view of a file', () => {
  const MIB = 1024 * 1024;
  // The limits are inclusive: a PDF of exactly 80 MiB is given out and one of 81 MiB is not. The
  // old format is recognised in capitals too. A kind without a renderer is found out by trying, so
  // 'a.zip' and 'README' pass the size check first.
  it.each([
    ['a.DOC', 1, { reason: 'old' }],
    ['a.pdf', 81 * MIB, { reason: 'large' }],
    ['a.pdf', 80 * MIB, { pdf: Buffer.from('nội dung') }],
    ['a.pptx', 61 * MIB, { reason: 'large' }],
    ['a.docx', 11 * MIB, { reason: 'large' }],
    ['a.zip', 1, { reason: 'kind' }],
    ['README', 1, { reason: 'kind' }],
    ['a.png', 1, { rendered: expect.objectContaining({ pages: [expect.anything()] }) }],
  ])('%s of %i bytes', async (fileName, sizeBytes, expected) => {
    const { attachments, taskId, write, db } = openTask();
    const file = await attachments.add(taskId, write(fileName, 'nội dung'));
    // The view judges by the recorded size, so changing the row stands in for writing files of
    // many megabytes.
    db.prepare('UPDATE attachments SET size_bytes = ?').run(sizeBytes);
    expect(await attachments.view(file)).toEqual({ title: fileName, rendered: null, ...expected });
  });

  it('is laid out once, however often the data change while it is open', async () => {
    const { attachments, fileStore, taskId, write } = openTask();
    const [one, other] = [
      await attachments.add(taskId, write('a.png')),
      await attachments.add(taskId, write('b.png')),
    ];
    // Both calls start before the layout is done. The promise is kept at once, so the second call
    // gets the same object.
    const [{ rendered }, again] = await Promise.all([attachments.view(one), attachments.view(one)]);
    expect(again.rendered).toBe(rendered);
    // This view takes the single place, so the first file has to be read again below.
    expect((await attachments.view(other)).rendered).not.toEqual(rendered);

    // Its row can arrive from another computer before its content does.
    await fileStore.discard([one.id]);
    // This failure is not kept, or the view after the content arrives would fail as well.
    await expect(attachments.view(one)).rejects.toMatchObject({ code: 'FILE_CORRUPTED' });
    await fileStore.put(one.id, [Buffer.from('a.png')]);
    expect((await attachments.view(one)).rendered).toEqual(rendered);
  });

  it('is not tried again and again when it is too costly', async () => {
    const { attachments, fileStore, taskId, write, folder } = openTask();
    // The part is under the 10 MiB allowed for a workbook, so the refusal comes from the layout
    // and not from the size check.
    const huge = new OfficeArchive(new Map([['[Content_Types].xml', new Uint8Array(9 * MIB)]]));
    const path = join(folder('source'), 'a.xlsx');
    writeFileSync(path, huge.save());
    const read = vi.spyOn(fileStore, 'read');
    const [file, other] = [
      await attachments.add(taskId, path),
      await attachments.add(taskId, write('b.png')),
    ];
    // The reads are: first file, none for its repeat, the other file, then the first again because
    // the other took its place. That makes three for four views.
    for (const id of [file, file, other, file])
      await attachments.view(id).catch(({ code }) => expect(code).toBe('TEMPLATE_TOO_LARGE'));
    expect(read).toHaveBeenCalledTimes(3);
  });

  it('is tried again after a while when it took too long: the computer may have been busy', async () => {
    const { attachments, fileStore, taskId, write } = openTask();
    const file = await attachments.add(taskId, write('a.png'));
    // The other timers and the clock stay real, since the rest period is all that has to be
    // skipped.
    vi.useFakeTimers({ toFake: ['setTimeout'] });
    onTestFinished(() => void vi.useRealTimers());
    const slow = new DomainError(ErrorCode.TEMPLATE_TOO_SLOW, 'x');
    vi.spyOn(fileStore, 'read').mockRejectedValueOnce(slow);
    // The read fails once. The second pass gets the same error without reading, or it would have
    // succeeded.
    for (let time = 0; time < 2; time += 1) await expect(attachments.view(file)).rejects.toBe(slow);
    vi.advanceTimersByTime(60_000);
    expect((await attachments.view(file)).rendered).not.toBeNull();
  });
});
