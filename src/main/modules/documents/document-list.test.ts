/*
 * Checks which documents the repository lists, in what order and with what counts. Most tests
 * share one office, filled once before they run, while two open their own so that their papers do
 * not disturb the shared figures. The order of the tests matters: the later ones edit a shared
 * document, move the clock and add a draft, which would change the counts expected earlier.
 */
import { beforeAll, describe, expect, it } from 'vitest';
import { openTestOffice } from '../test-office';

const office = openTestOffice('2024-03-15T10:00');
const { db, documents, documentStatuses, documentTypes, workspaces, workspaceId, documentRepository } =
  office;
/**
 * Created outside `beforeAll` because the table of filter cases needs this id while the tests are
 * being collected, before any hook runs.
 */
const archivedId = workspaces.create({ name: 'Cũ', kind: 'project', color: 'teal' }).id;

beforeAll(() => {
  const typeOf = (name: string) => documentTypes.create({ workspaceId, name, color: 'rose' }).id;
  // Both statuses called "Chờ ký" are separate records in separate workspaces, each standing for
  // `submitted`.
  const named = (name: string, color: 'blue' | 'amber', owner = workspaceId) =>
    documentStatuses.create({ workspaceId: owner, name, color, baseStatus: 'submitted' }).id;
  const other = workspaces.create({ name: 'Khác', kind: 'project', color: 'teal' }).id;
  // `fields` is spread last, so a case can replace the default workspace.
  const add = (title: string, fields: object) => documents.create({ workspaceId, title, ...fields });
  // The expiry dates surround the limit of 30 days: from 15 March it falls on 14 April, so "Công
  // văn" is in and "Đơn xin nghỉ", one day later, is out. The date in 2023 shows that expired
  // papers count too.
  add('Đề nghị tạm ứng 50%', { number: '02/ĐN', documentDate: '2024-03-02', expiresOn: '2023-01-01' });
  add('Báo cáo quý', { number: 'a1', status: 'approved', documentDate: '2024-03-09', typeId: typeOf('B') });
  add('Công văn', { number: 'A2', customStatusId: named('Chờ ký', 'blue'), expiresOn: '2024-04-14' });
  add('Đơn xin nghỉ', { status: 'submitted', typeId: typeOf('A'), expiresOn: '2024-04-15' });
  add('Biên bản', { workspaceId: other, customStatusId: named('Chờ ký', 'amber', other) });
  add('Hồ sơ cũ', { workspaceId: archivedId, status: 'pending' });
  // From here on, lists that name no workspace leave "Hồ sơ cũ" out, while asking for its
  // workspace still finds it.
  workspaces.update({ id: archivedId, isArchived: true });
});

const titles = (filter: object) => documentRepository.list(filter).items.map(({ title }) => title);

describe('the filter', () => {
  // Search ignores case and accents, and takes `%` and `_` literally: as a pattern, "5_%" would
  // match "50%". The period ends one day before the date of "Báo cáo quý". A `statusName` of null
  // keeps only papers without a named status, and a name finds papers across workspaces.
  it.each([
    [{ search: 'de nghi TẠM' }, ['Đề nghị tạm ứng 50%']],
    [{ search: '50%' }, ['Đề nghị tạm ứng 50%']],
    [{ search: '5_%' }, []],
    [{ expiringOnly: true, sort: 'title', isAscending: true }, ['Công văn', 'Đề nghị tạm ứng 50%']],
    [{ period: { from: '2024-03-02', to: '2024-03-08' } }, ['Đề nghị tạm ứng 50%']],
    [{ workspaceId: archivedId }, ['Hồ sơ cũ']],
    [{ status: 'submitted', statusName: null }, ['Đơn xin nghỉ']],
    [{ statusName: 'Chờ ký', sort: 'title' }, ['Công văn', 'Biên bản']],
  ])('%j', (filter, expected) => {
    expect(titles(filter)).toEqual(expected);
  });
});

it('puts what equals the searched text first, of papers as of tasks', () => {
  const own = openTestOffice('2024-03-15T10:00');
  // The first number is contained in the other two, so searching for it matches three records.
  // With a limit of 1, the right one appears only if equality ranks first, and the lower-case
  // search shows that case does not matter.
  for (const number of ['1/QĐ-UBND', '21/QĐ-UBND', '201/QĐ-UBND']) {
    own.documents.create({ workspaceId: own.workspaceId, title: 'Quyết định', number });
    own.tasks.create({ workspaceId: own.workspaceId, title: `Soạn ${number}`, code: number });
  }
  for (const number of ['1/QĐ-UBND', '21/QĐ-UBND', '201/QĐ-UBND']) {
    const search = { search: number.toLowerCase(), equalFirst: true, limit: 1 };
    expect(own.documentRepository.list(search).items).toMatchObject([{ number }]);
    expect(own.taskRepository.list(search).items).toMatchObject([{ code: number }]);
  }
});

it('sorts every term in the chosen direction', () => {
  const byNumber = { sort: 'number', workspaceId } as const;
  // "a1" comes before "A2" although capitals precede small letters in plain character order. The
  // paper without a number is last here and first in the descending default.
  expect(titles({ ...byNumber, isAscending: true })).toEqual([
    'Đề nghị tạm ứng 50%',
    'Báo cáo quý',
    'Công văn',
    'Đơn xin nghỉ',
  ]);
  expect(titles(byNumber)[0]).toBe('Đơn xin nghỉ');
  // Types sort by name, not by creation: B was created before A. Papers without a type follow
  // them.
  expect(titles({ sort: 'type', isAscending: true }).slice(0, 2)).toEqual(['Đơn xin nghỉ', 'Báo cáo quý']);
  expect(titles({ sort: 'status', workspaceId, limit: 2, offset: 1 })).toEqual(['Công văn', 'Đơn xin nghỉ']);
});

it('sorts by the value of numbers and the Vietnamese alphabet', () => {
  const {
    documents: own,
    documentRepository: repository,
    workspaceId: id,
  } = openTestOffice('2024-03-15T10:00');
  // Plain text order would put "10/TTr" and "100/TTr" before "2/TTr". Dropping the accents would
  // put "Đề nghị" before "Dự toán", whereas Đ is a letter of its own after D.
  const papers = [
    ['Đề nghị', '10/TTr'],
    ['Biên bản', '2/TTr'],
    ['Dự toán', '100/TTr'],
    ['Báo cáo', '1/TTr'],
    ['Ảnh', ''],
  ];
  for (const [title = '', number = ''] of papers) own.create({ workspaceId: id, title, number });
  const listed = (filter: object) => repository.list({ isAscending: true, ...filter }).items;
  expect(listed({ sort: 'title' }).map(({ title }) => title)).toEqual([
    'Ảnh',
    'Báo cáo',
    'Biên bản',
    'Dự toán',
    'Đề nghị',
  ]);
  expect(listed({ sort: 'number' }).map(({ number }) => number)).toEqual([
    '1/TTr',
    '2/TTr',
    '10/TTr',
    '100/TTr',
    '',
  ]);
  // The page is cut from the sorted list, so skipping one starts at 2.
  expect(listed({ sort: 'number', limit: 2, offset: 1 }).map(({ number }) => number)).toEqual([
    '2/TTr',
    '10/TTr',
  ]);
});

it('counts what every other status would show', () => {
  // The total follows the whole filter, but the counts per status ignore the chosen status and
  // name. The three submitted papers are one plain and two named.
  const { total, statuses, named } = documentRepository.list({ status: 'submitted', statusName: 'Chờ ký' });
  expect(total).toBe(2);
  expect(statuses).toEqual({ draft: 1, submitted: 3, approved: 1 });
  // The two statuses of the same name are told as one entry with one colour. The entries add up to
  // 5, since the paper in the archived workspace is not counted.
  expect(named).toEqual([
    { status: 'draft', name: null, color: null, total: 1 },
    { status: 'submitted', name: null, color: null, total: 1 },
    { status: 'approved', name: null, color: null, total: 1 },
    { status: 'submitted', name: 'Chờ ký', color: 'amber', total: 2 },
  ]);
});

it('lists what is in progress, latest changed first', () => {
  const [first] = documentRepository.list({ search: 'tam ung' }).items;
  // The other papers were created at 10:00, so the edit needs a later moment to stand out as the
  // latest change.
  office.setClock('2024-03-15T11:00');
  documents.update({ id: first!.id, notes: 'x' });
  const recent = documentRepository.recent({ limit: 3 });
  expect(recent[0]!.title).toBe('Đề nghị tạm ứng 50%');
  expect(recent).toHaveLength(3);
  expect(recent.map(({ status }) => status)).not.toContain('approved');
});

it('tells the template and the newest file of a document', () => {
  const { id } = documents.create({ workspaceId, title: 'Từ mẫu' });
  // Both files carry the same creation time, so the one inserted last, "b.pdf", has to win as the
  // newest.
  db.exec(`
    INSERT INTO document_templates (id, workspace_id, name, source_kind, workbook_file_id, created_at, updated_at)
    VALUES ('template', '${workspaceId}', 'Mẫu', 'excel', 'f', 0, 0);
    INSERT INTO generated_documents (document_id, template_id, template_version, field_values, created_at)
    VALUES ('${id}', 'template', 1, '{}', 0);
    INSERT INTO document_files (id, document_id, file_name, size_bytes, sha256, created_at, updated_at)
    VALUES ('1', '${id}', 'a.pdf', 1, '', 5, 5), ('2', '${id}', 'b.pdf', 1, '', 5, 5);`);
  const made = () => documentRepository.list({ templateId: 'template' }).items;
  expect(made()).toMatchObject([{ id, canRemake: 1, fileCount: 2, fileName: 'b.pdf' }]);
  // Deleting the template does not hide the documents made from it; they can only no longer be
  // remade.
  db.exec(`UPDATE document_templates SET deleted_at = 1`);
  expect(made()).toMatchObject([{ templateId: 'template', canRemake: 0 }]);
});
