/*
 * Exercises the files of documents through a test office and a real folder: adding, removing,
 * importing, exporting and recognising the file made from a template, with reminders at the end.
 * Each test opens an office of its own at the same fixed start time, so no state passes between
 * them. Expectations look both at the records and at the folder of stored content, because a
 * failed step must leave neither a record nor a stray file.
 */
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it, vi } from 'vitest';
import { openTestFiles } from '../test-files';
import { openTestOffice } from '../test-office';
import { DocumentReminderService } from './document-reminder-service';

function openDocuments() {
  const office = openTestOffice('2024-03-15T10:00');
  const files = openTestFiles(office);
  const create = (title: string) => office.documents.create({ workspaceId: office.workspaceId, title }).id;
  // Reads the folder anew at each call, so a test can compare it before and after a step.
  const stored = () => readdirSync(files.paths.files);
  return { ...office, ...files, create, stored };
}

it('keeps a new version as one more file, the newest first', async () => {
  const { create, write, documentFiles, documents, stored } = openDocuments();
  const documentId = create('Tờ trình');
  const path = write('scan.pdf');
  await documentFiles.add(documentId, path);
  // Adding the same path again makes a second record with its own content. The clock has not been
  // moved in between, so the order of insertion decides which one is the newest.
  const { id } = await documentFiles.add(documentId, path);
  // The size is 8 because the test file holds its own name, and "scan.pdf" has eight characters.
  expect(documentFiles.list({ documentId })).toEqual([
    expect.objectContaining({ id, fileName: 'scan.pdf', sizeBytes: 8, isMade: false }),
    expect.objectContaining({ fileName: 'scan.pdf' }),
  ]);
  await documentFiles.remove({ id });
  // A removed record no longer counts as found, so a second removal fails, and the content of the
  // other version stays.
  await expect(documentFiles.remove({ id })).rejects.toThrow('document_files not found');
  expect(stored()).toHaveLength(1);
  documents.remove({ id: documentId });
  // Removing a document refuses new files but keeps the stored content, which is what lets the
  // restored document list its file again.
  await expect(documentFiles.add(documentId, path)).rejects.toThrow('document not found');
  expect(stored()).toHaveLength(1);
  documents.restore({ id: documentId });
  expect(documentFiles.list({ documentId })).toHaveLength(1);
  // Newest first. The refused removal and the refused addition have left no entries.
  expect(documents.history({ id: documentId }).map(({ action }) => action)).toEqual([
    'restored',
    'deleted',
    'file_removed',
    'file_added',
    'file_added',
    'created',
  ]);
});

it('leaves no content behind when the document goes while its file is copied', async () => {
  const { create, write, documentFiles, documents, stored } = openDocuments();
  const documentId = create('Tờ trình');
  // Not awaited on purpose: the first check of the document passes, then the document goes while
  // the copy is pending. The second check, inside `register`, rejects, and the copied content has
  // to be cleared away.
  const adding = documentFiles.add(documentId, write('scan.pdf'));
  documents.remove({ id: documentId });
  await expect(adding).rejects.toThrow('document not found');
  expect(stored()).toEqual([]);
});

/** As long as a name on the disk can be here, and longer than the name of a stored file. */
const LONG_NAME = `Hợp đồng ${'thuê nhà '.repeat(17)}phụ lục 2`;

it('imports every readable file as an archived document', async () => {
  const { workspaceId, workspaces, write, folder, documentFiles, documents, fileStore } = openDocuments();
  // Two of these must fail without stopping the rest: a path with no file and a folder. The name
  // that is nothing but an extension and the very long one must both get through.
  const paths = [
    write('Công văn 12.pdf'),
    join(folder('source'), 'gone.pdf'),
    folder('source'),
    write('.pdf'),
    write(`${LONG_NAME}.pdf`),
  ];
  const { ids, failed } = await documentFiles.importFiles({ workspaceId }, paths);
  // The long title survives whole because it is taken from the path and not from the stored name,
  // which is cut.
  expect(ids.map((id) => documents.get({ id }))).toMatchObject([
    { title: 'Công văn 12', status: 'archived', documentDate: '2024-03-15', completedOn: null, fileCount: 1 },
    { title: '.pdf' },
    { title: LONG_NAME },
  ]);
  // `VALIDATION` comes from a `DomainError` of the store, whose code is passed on; the import
  // itself chooses only between a full disk and an unreadable file.
  expect(failed).toEqual([
    { fileName: 'gone.pdf', code: 'FILE_UNREADABLE' },
    { fileName: 'source', code: 'VALIDATION' },
  ]);

  const full = Object.assign(new Error('no space'), { code: 'ENOSPC', syscall: 'write' });
  // Only the first of the two calls fails, so the one id shows that a full disk is reported for
  // its file and the import goes on.
  vi.spyOn(fileStore, 'add').mockRejectedValueOnce(full);
  expect(await documentFiles.importFiles({ workspaceId }, paths.slice(-2))).toEqual({
    ids: [expect.any(String)],
    failed: [{ fileName: expect.any(String), code: 'DISK_FULL' }],
  });

  workspaces.remove({ id: workspaceId });
  // A missing workspace is reported per file as well, instead of rejecting the whole import.
  const late = await documentFiles.importFiles({ workspaceId }, [paths[0]!]);
  expect(late).toEqual({ ids: [], failed: [{ fileName: 'Công văn 12.pdf', code: 'NOT_FOUND' }] });
});

it('exports into a folder without replacing a file that is there', async () => {
  const { create, write, folder, paths, documentFiles, documents, db } = openDocuments();
  // Two equal titles compete for one name, and the third document is removed before the export.
  const documentIds = [create('Tờ trình: số 1'), create('Tờ trình: số 1'), create('Đã xoá')];
  for (const [index, documentId] of documentIds.entries()) {
    await documentFiles.add(documentId, write(`a${index}.pdf`));
    await documentFiles.add(documentId, write(`b${index}.pdf`));
  }
  documents.remove({ id: documentIds[2]! });
  // The list is newest first, so this is "b1.pdf" of the second document.
  const [damaged] = documentFiles.list({ documentId: documentIds[1]! });
  writeFileSync(join(paths.files, `${damaged!.id}.qorfile`), 'damaged');
  const out = folder('out');
  // The colon of the title becomes a hyphen in file names, so this file already holds the first
  // name the export would choose.
  writeFileSync(join(out, 'Tờ trình- số 1.pdf'), 'mine');

  // Three of six files succeed: b0, a0 and a1. The files of the removed document are still listed,
  // but looking up its title fails for both. The unknown id lists no files, so it adds neither a
  // success nor a failure.
  const { count, failed } = await documentFiles.exportAll([...documentIds, 'unknown'], out);
  expect(count).toBe(3);
  expect(failed).toEqual([
    { fileName: 'b1.pdf', code: 'FILE_CORRUPTED' },
    { fileName: 'b2.pdf', code: 'NOT_FOUND' },
    { fileName: 'a2.pdf', code: 'NOT_FOUND' },
  ]);
  // The numbers follow the order of copying: b0 takes (2) and a0 takes (3). The damaged b1 leaves
  // nothing behind, so a1 takes (4).
  const contents = readdirSync(out).map((name) => [name, readFileSync(join(out, name), 'utf8')]);
  expect(Object.fromEntries(contents)).toEqual({
    'Tờ trình- số 1.pdf': 'mine',
    'Tờ trình- số 1 (2).pdf': 'b0.pdf',
    'Tờ trình- số 1 (3).pdf': 'a0.pdf',
    'Tờ trình- số 1 (4).pdf': 'a1.pdf',
  });

  // The stored name is sanitized before its extension is taken, so the folder parts after the dot
  // do not reach the exported name.
  db.prepare('UPDATE document_files SET file_name = ? WHERE id = ?').run('a./out/x', damaged!.id);
  expect(documentFiles.exportFile(damaged!.id)).toEqual({ fileName: 'Tờ trình- số 1' });
});

it('knows the file that was made from a template', async () => {
  const { create, write, documentFiles, workspaceId, db, setClock } = openDocuments();
  const documentId = create('Từ mẫu');
  const made = await documentFiles.add(documentId, write('made.docx'));
  setClock('2024-03-15T10:05');
  await documentFiles.add(documentId, write('signed.pdf'));
  // Without a `file_id` the times decide. The first file is 1,000 ms from this record, just within
  // the limit, and the second is 299 seconds away.
  db.exec(`
    INSERT INTO document_templates (id, workspace_id, name, source_kind, workbook_file_id, created_at, updated_at)
    VALUES ('template', '${workspaceId}', 'Mẫu', 'word', 'f', 0, 0);
    INSERT INTO generated_documents (document_id, template_id, template_version, field_values, created_at)
    VALUES ('${documentId}', 'template', 1, '{}', ${Date.parse('2024-03-15T10:00:01')});`);
  const isMade = () => documentFiles.list({ documentId }).map((file) => file.isMade);
  expect(isMade()).toEqual([false, true]);
  // Once a file is named, closeness in time no longer counts, even if the name fits neither file.
  db.exec(`UPDATE generated_documents SET file_id = 'another'`);
  expect(isMade()).toEqual([false, false]);
  db.exec(`UPDATE generated_documents SET file_id = '${made.id}'`);
  expect(isMade()).toEqual([false, true]);
});

it('keeps reminders of a document in the order of their moments', () => {
  const { create, db, now, documentRepository, documents } = openDocuments();
  const reminders = new DocumentReminderService({ db, now, repository: documentRepository });
  const documentId = create('Hợp đồng');
  // Added in the opposite order of their moments, so the list below cannot pass by order of
  // insertion.
  const later = reminders.add({ documentId, remindAt: now() + 1 });
  const past = reminders.add({ documentId, remindAt: 0 });
  expect(reminders.list({ documentId })).toEqual([
    { ...past, remindAt: 0, firedAt: null },
    { ...later, remindAt: now() + 1, firedAt: null },
  ]);
  reminders.remove(past);
  expect(() => reminders.remove(past)).toThrow('document_reminders not found');
  documents.remove({ id: documentId });
  // A removed document takes no new reminders, yet the one it has is still listed.
  expect(() => reminders.add({ documentId, remindAt: 1 })).toThrow('document not found');
  expect(reminders.list({ documentId })).toHaveLength(1);
});
