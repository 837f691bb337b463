/*
 * Runs the real handlers against stubs of the services, dialogs and printer, and checks what
 * happens around a call: closed dialogs, proposed file names, the order of asking and making, and
 * error codes. Fresh stubs and a fresh temporary folder are made before each test. The dialogs
 * answer as if closed until a test gives them a choice. Exported PDFs and reports are really
 * written, so those tests look into the folder.
 */
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DomainError } from '@qor/core/errors';
import { DEFAULT_PRINT_OPTIONS } from '@qor/core/print-options';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { HandlerParts } from './handler-parts';
import { createHandlers } from './handlers';
import type { HandlerServices } from './session-port';

const id = '4f0c2b1e-6a51-4b7e-9d0a-3f2f6f1c7a11';

/** Makes whatever is asked of it on first use: by default, a function that remembers its calls. */
function stub<T>(members: Record<string, unknown> = {}, make: () => unknown = () => vi.fn()): T {
  // A made member is kept in known, so the test and the handler get the same function for the same
  // name. The check is for the key and not the value, which is why a member set to null stays
  // null. Don't await a stub: its then would be made too, as a function that never calls back, and
  // the await would not end.
  return new Proxy(members, {
    get: (known, name: string) => {
      if (!(name in known)) known[name] = make();
      return known[name];
    },
  }) as T;
}

let folder: string;
/**
 * Service name first, method name second. A null stands for a service that isn't there, as lan may
 * be.
 */
let services: Record<keyof HandlerServices, Record<string, ReturnType<typeof vi.fn>> | null>;
let dialogs: Record<keyof HandlerParts['dialogs'], ReturnType<typeof vi.fn>>;
let parts: HandlerParts;
let handlers: ReturnType<typeof createHandlers>;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'qor-handlers-'));
  // The outer stub makes inner stubs instead of functions, so services.tags!.list is a mock
  // without any setup.
  services = stub({}, () => stub());
  // A closed dialog is null where one path is chosen and an empty list where several are.
  // withChoice takes both for canceled.
  dialogs = {
    openFile: vi.fn().mockResolvedValue(null),
    openFiles: vi.fn().mockResolvedValue([]),
    openFolder: vi.fn().mockResolvedValue(null),
    saveFile: vi.fn().mockResolvedValue(null),
  };
  // Only what the handlers read as data is given here; the stubs make the functions when they are
  // first asked for.
  parts = {
    session: stub({ services, paths: { backups: folder } }),
    dialogs: dialogs as never,
    printer: stub(),
    startup: stub(),
    shell: stub(),
    appInfo: { version: '1.0.0', platform: 'linux' },
    firewall: stub(),
    updater: stub(),
  };
  handlers = createHandlers(parts);
});

afterEach(() => rm(folder, { recursive: true }));

it('does nothing after a closed dialog', async () => {
  // exportFile is called before the dialog opens and its answer is destructured. The undefined of
  // a bare mock would throw there, and nothing would be left to cancel.
  services.documentFiles!.exportFile!.mockReturnValue({ fileName: 'a.pdf' });
  services.backup!.suggestedFileName!.mockReturnValue('qor.qorbackup');
  const answers = await Promise.all([
    handlers.attachments.add({ taskId: id }),
    handlers.documentFiles.saveAs({ id }),
    handlers.documents.importFiles({ workspaceId: id }),
    handlers.documents.exportFiles({ ids: [id] }),
    handlers.templates.importFiles({ workspaceId: id }),
    handlers.tables.read(undefined),
    handlers.backup.exportTo({}),
    handlers.backup.chooseFile(undefined),
    handlers.print.pdf({ title: 'x', width: 595, height: 842 }),
  ]);
  // The expected list is built from the answers, so a call added above needs no change here.
  expect(answers).toEqual(answers.map(() => ({ canceled: true })));
  expect(services.attachments!.add).not.toHaveBeenCalled();
  expect(services.documentFiles!.importFiles).not.toHaveBeenCalled();
  // The page is rendered in the write step, which a closed dialog never reaches.
  expect(parts.printer.toPdf).not.toHaveBeenCalled();
});

it('says of a file that is no workbook that one is needed', async () => {
  dialogs.openFile.mockResolvedValue('/chosen.docx');
  // withWorkbook keeps the code and the message of this error and adds the reason that is expected
  // below.
  services.reportTemplates!.add!.mockRejectedValue(new DomainError('TEMPLATE_UNSUPPORTED', 'No workbook'));
  await expect(handlers.reportTemplates.add({ workspaceId: id })).rejects.toMatchObject({
    code: 'TEMPLATE_UNSUPPORTED',
    details: { reason: 'workbook' },
  });
});

it('opens no save dialog in a folder that somebody else put into a file name', async () => {
  // Folders and a step upwards in a stored name: only its last part may reach the dialog.
  const stored = { fileName: '/home/other/../Hợp đồng.xlsx' };
  services.attachments!.exportFile!.mockReturnValue(stored);
  services.reportTemplates!.exportFile!.mockReturnValue(stored);
  dialogs.saveFile.mockResolvedValue('/chosen.xlsx');

  expect(await handlers.attachments.saveAs({ id })).toEqual({ canceled: false });
  expect(await handlers.reportTemplates.saveFile({ id })).toEqual({ canceled: false });

  const proposed = dialogs.saveFile.mock.calls.map(([options]) => options.defaultPath);
  expect(proposed).toEqual(['Hợp đồng.xlsx', 'Hợp đồng.xlsx']);
  // Else Windows leaves a name that is typed anew without its extension.
  expect(dialogs.saveFile.mock.calls[0]![0].filters).toMatchObject([{ extensions: ['xlsx'] }]);
  // The service gets the path from the dialog, not the name that was proposed.
  expect(services.attachments!.saveAs).toHaveBeenCalledWith(id, '/chosen.xlsx');
});

it('writes a page or a report where the user says, under a name that Windows takes', async () => {
  vi.mocked(parts.printer.toPdf).mockResolvedValue(new Uint8Array([1, 2]));
  services.reportTemplates!.fill!.mockResolvedValue({ bytes: new Uint8Array([3]), found: { warnings: [] } });
  // Accepts the proposed name inside the temporary folder. A slash left in the name would point
  // into a subfolder, and the file would be missing from the listing below.
  dialogs.saveFile.mockImplementation(async ({ defaultPath }) => join(folder, defaultPath));

  await handlers.print.pdf({ title: 'Số 12/TTr', width: 595, height: 842 });
  await handlers.reportTemplates.exportReport({ id, title: 'Tháng 3', fields: [], values: {}, rows: [] });

  expect((await readdir(folder)).sort()).toEqual(['Số 12-TTr.pdf', 'Tháng 3.xlsx']);
  expect([...(await readFile(join(folder, 'Tháng 3.xlsx')))]).toEqual([3]);
  // The title only names the file; fill is called without it.
  expect(services.reportTemplates!.fill).toHaveBeenCalledWith({ id, fields: [], values: {}, rows: [] });
});

it('asks nothing for what cannot be made', async () => {
  services.reportTemplates!.fill!.mockRejectedValue(new Error('unfinished'));
  const report = { id, title: 'x', fields: [], values: {}, rows: [] };
  await expect(handlers.reportTemplates.exportReport(report)).rejects.toThrow('unfinished');
  expect(dialogs.saveFile).not.toHaveBeenCalled();
});

it('says that the local network is not available, and that a closed vault is locked', async () => {
  // Only lan is gone here, which gives LAN_UNAVAILABLE. Without any services, as below, the answer
  // is LOCKED.
  services.lan = null;
  await expect(handlers.lan.state(undefined)).rejects.toMatchObject({ code: 'LAN_UNAVAILABLE' });
  // Changes the session that the handlers already hold. They notice it without being made again,
  // because a service is looked up when the call comes.
  Object.assign(parts.session, { services: null });
  await expect(handlers.tasks.get({ id })).rejects.toMatchObject({ code: 'LOCKED' });
});

it('remembers a printer only after something was printed', async () => {
  const job = {
    title: 'x',
    width: 595,
    height: 842,
    printer: 'Canon',
    withSystemDialog: true,
    copies: 1,
    isCollated: true,
    options: DEFAULT_PRINT_OPTIONS,
  };
  // The first job is canceled and the second isn't; the job itself is the same, so only the
  // printer's answer makes the difference.
  vi.mocked(parts.printer.print).mockResolvedValueOnce({ canceled: true });
  await handlers.print.paper(job);
  expect(services.printing!.remember).not.toHaveBeenCalled();

  vi.mocked(parts.printer.print).mockResolvedValueOnce({ canceled: false });
  await handlers.print.paper(job);
  expect(services.printing!.remember).toHaveBeenCalledWith('Canon', job.options);
});

it('names the backup of a workspace after it', async () => {
  services.workspaces!.details!.mockReturnValue({ name: 'Dự án A/B' });
  services.backup!.suggestedFileName!.mockReturnValue('qor-2026-03-09-080509.qorbackup');
  services.backup!.writeWorkspace!.mockResolvedValue({ sizeBytes: 1, fileCount: 0, missingFiles: 0 });
  // Nothing is written to this path, since writeWorkspace is a mock; its answer comes back
  // unchanged.
  dialogs.saveFile.mockResolvedValue('/chosen');
  const answer = await handlers.backup.exportWorkspace({ workspaceId: id, passphrase: 'mật khẩu 1' });
  expect(answer).toEqual({ sizeBytes: 1, fileCount: 0, missingFiles: 0 });
  expect(dialogs.saveFile.mock.calls[0]![0].defaultPath).toBe('Dự án A-B-qor-2026-03-09-080509.qorbackup');
});
