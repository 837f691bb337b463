import { DAY_MS } from '@qor/core/dates';
import { DomainError } from '@qor/core/errors';
import { EMPTY_REPORT_CONFIG } from '@qor/core/report-files';
import { describe, expect, it, vi } from 'vitest';
import { createRandom, type Random } from '../../../bench/office/random';
import type { SyncBatch } from './change-log';
import { batchesFor, contentOf, openTestDevice, settle, type TestDevice } from './test-devices';

// Which of two twins survives depends on their ids, so these follow the seed as well.
const ids = vi.hoisted(() => ({ next: Math.random }));
vi.mock('node:crypto', async (original) => ({
  ...(await original<typeof import('node:crypto')>()),
  randomUUID: () =>
    'xxxxxxxx-xxxx-4xxx-8xxx-xxxxxxxxxxxx'.replace(/x/g, () => Math.floor(ids.next() * 16).toString(16)),
}));

const followFields = vi.hoisted(() => (_before: Uint8Array, _after: Uint8Array, fields: unknown[]) => ({
  fields,
  newMarks: [],
  sheets: new Map(),
}));
// What is in a template is nothing to the sync, and reading it would take most of the time.
vi.mock('../modules/templates/template-engine', () => ({
  readTraits: () => ({ sourceKind: 'excel', format: 'xlsx', warnings: [], missingFonts: [] }),
  findPlaceholders: () => [],
  followFields,
}));
vi.mock('../modules/templates/report-workbooks', () => ({
  describeWorkbook() {},
  followFields,
  fitWideSheets: (bytes: Uint8Array) => ({ bytes, turnedSheets: [] }),
  suggestFields: () => [],
}));

const STEPS = 300;
/** So few that the devices keep making twins, and keep using a name again. */
const NAMES = ['Cần làm', 'Gấp', 'GẤP', 'Thuế'];
const color = 'blue';

const liveIds = (device: TestDevice, table: string, column: string, value: string) =>
  device.column(`SELECT id FROM ${table} WHERE ${column} = ? AND deleted_at IS NULL`, value);

/** One thing that a user does, through the services. `title` has never been used before. */
function edit(
  device: TestDevice,
  workspaceId: string,
  title: string,
  random: Random,
  { isRepeating = false } = {},
): void {
  const live = (table: string) => liveIds(device, table, 'workspace_id', workspaceId);
  const any = (table: string) => random.pick(live(table)) ?? 'none';
  const name = random.pick(NAMES);
  const labels = () => ({
    statusId: any('task_statuses'),
    tagIds: live('tags').filter(() => random.chance(0.5)),
    classify: live('classifications').map((classificationId) => {
      const sql = 'SELECT id FROM classification_options WHERE classification_id = ? AND deleted_at IS NULL';
      return { classificationId, optionId: random.pick(device.column(sql, classificationId)) ?? null };
    }),
  });
  const { tasks, tags, workspaces, classifications, options, documents, documentTypes } = device;
  const newTask = () => tasks.create({ workspaceId, title, ...labels() });
  const changedTask = () => tasks.update({ id: any('tasks'), title, ...labels() });
  const recurrence = { frequency: 'daily', interval: 1 } as const;
  const repeat = () => tasks.update({ id: any('tasks'), dueDate: '2026-01-16', recurrence });
  const finish = () => {
    const first = (table: string, condition: string) =>
      device.column(`SELECT id FROM ${table} WHERE ${condition} AND workspace_id = ?`, workspaceId)[0] ??
      'none';
    const id = first('tasks', 'recurrence NOTNULL AND deleted_at IS NULL');
    tasks.update({ id, statusId: first('task_statuses', "category = 'done' AND deleted_at IS NULL") });
  };
  const newOption = () => options.create({ classificationId: any('classifications'), name, color });
  random.pick([
    ...[newTask, changedTask, newOption].flatMap((common) => [common, common, common]),
    () => tasks.create({ workspaceId, parentId: any('tasks'), title }),
    () => tasks.remove({ id: any('tasks') }),
    ...(isRepeating ? [repeat, finish, finish] : []),
    () => tags.create({ workspaceId, name, color }),
    () => tags.update({ id: any('tags'), name }),
    () => tags.remove({ id: any('tags') }),
    () =>
      workspaces.createStatus({ workspaceId, name, color, category: random.pick(['todo', 'in_progress']) }),
    () => workspaces.updateStatus({ id: any('task_statuses'), name }),
    () => workspaces.removeStatus({ id: any('task_statuses'), moveToStatusId: any('task_statuses') }),
    () => classifications.create({ workspaceId, name }),
    () => classifications.update({ id: any('classifications'), name }),
    () => classifications.remove({ id: any('classifications') }),
    () => options.update({ id: any('classification_options'), name }),
    () => documentTypes.update({ id: any('document_types'), name }),
    () => documents.create({ workspaceId, title, typeId: any('document_types'), taskId: any('tasks') }),
    () => workspaces.update({ id: workspaceId, description: title }),
    () => workspaces.update({ id: workspaceId, syncEnabled: random.chance(0.7) }),
  ])();
}

/** The same for files, and for the templates whose versions they are. */
async function editFiles(device: TestDevice, workspaceId: string, name: string, random: Random) {
  const { attachments, documentFiles, templates, reportTemplates, storage, fileStore, namedFiles } = device;
  const any = (table: string, column = 'workspace_id', value = workspaceId) =>
    random.pick(liveIds(device, table, column, value)) ?? 'none';
  const [taskId, documentId] = [any('tasks'), any('documents')];
  const [id, reportId] = [any('document_templates'), any('report_templates')];
  const path = import.meta.filename;
  const cleanUp = async (kind: 'template' | 'removed') => {
    const { items } = await storage.files({ kind, unusedOnly: true, sort: 'size', limit: 100, offset: 0 });
    await storage.remove({
      items: items.filter(() => random.chance(0.7)).map((file) => ({ kind, id: file.id })),
    });
    const named = namedFiles();
    await fileStore.discard([...fileStore.contents.keys()].filter((file) => !named.has(file)));
  };
  const changeTemplate = [
    () => templates.update({ id, name }),
    () => templates.replaceFile({ id }, path),
    () => reportTemplates.save({ id: reportId, values: { name, config: EMPTY_REPORT_CONFIG } }),
    () => reportTemplates.replaceFile({ id: reportId }, path),
    () => cleanUp('template'),
  ];
  await random.pick<() => unknown>([
    ...changeTemplate,
    ...changeTemplate,
    () => templates.importDropped({ workspaceId, files: [{ fileName: name, bytes: Buffer.from(name) }] }),
    () => templates.restoreVersion({ id, fileId: any('template_files', 'template_id', id) }),
    () => templates.remove({ id }),
    () => reportTemplates.add(path, { workspaceId }),
    () =>
      reportTemplates.restoreVersion({
        id: reportId,
        fileId: any('report_template_files', 'template_id', reportId),
      }),
    () => reportTemplates.remove({ id: reportId }),
    () => cleanUp('removed'),
    () => attachments.add(taskId, name),
    () => attachments.remove({ id: any('attachments', 'task_id', taskId) }),
    () => documentFiles.add(documentId, name),
    () => documentFiles.remove({ id: any('document_files', 'document_id', documentId) }),
  ])();
}

/** The work and the papers in living workspaces, each with its workspace. */
function liveWork({ db }: TestDevice): Map<string, string> {
  const sources = [
    'tasks AS item ON item.workspace_id = w.id',
    'documents AS item ON item.workspace_id = w.id',
    'document_templates AS item ON item.workspace_id = w.id',
    'report_templates AS item ON item.workspace_id = w.id',
    'tasks AS owner ON owner.workspace_id = w.id JOIN attachments AS item ON task_id = owner.id',
    'documents AS owner ON owner.workspace_id = w.id JOIN document_files AS item ON document_id = owner.id',
  ].map(
    (source) => `SELECT item.id, w.id FROM workspaces AS w JOIN ${source}
      WHERE item.deleted_at IS NULL AND w.deleted_at IS NULL`,
  );
  return new Map(db.prepare<[string, string]>(sources.join(' UNION ALL ')).raw().all());
}

const WITHOUT_FILE = `
  SELECT id FROM document_templates WHERE deleted_at IS NULL
  AND workbook_file_id NOT IN (SELECT id FROM template_files WHERE deleted_at IS NULL)
  UNION ALL SELECT id FROM report_templates WHERE deleted_at IS NULL
  AND file_id NOT IN (SELECT id FROM report_template_files WHERE deleted_at IS NULL)`;

const STEPS_OF_TASKS =
  'SELECT step.id FROM tasks AS step JOIN tasks AS task ON task.id = step.parent_id WHERE';

/** The title of every task beside something that changes with every write to it. */
function tasksOf({ db }: TestDevice): Map<string, { title: string; state: string }> {
  const rows = db
    .prepare<{ id: string; title: string; state: string }>(
      `SELECT id, title, version || (SELECT count(*) FROM task_tags WHERE task_id = id) AS state FROM tasks`,
    )
    .all();
  return new Map(rows.map((row) => [row.id, row]));
}

/** What the users did, noted without a look at any stamp. */
class Story {
  /** The title that each task had after it was last written, on whichever device. */
  readonly lastTitles = new Map<string, string>();
  readonly #replaced = new Set<string>();
  readonly #writtenAgain = new Set<string>();
  /** What somebody removed by itself, not with its workspace. */
  readonly removed = new Set<string>();
  /** What the sync took from a device that kept the workspace, and the templates that it left without a file. */
  readonly losses: string[] = [];

  async note(device: TestDevice, work: () => unknown): Promise<void> {
    const [before, workBefore] = [tasksOf(device), liveWork(device)];
    try {
      await work();
    } catch (error) {
      if (!(error instanceof DomainError)) throw error;
    }
    for (const id of goneFrom(device, workBefore)) this.removed.add(id);
    for (const [id, { title, state }] of tasksOf(device)) {
      const old = before.get(id);
      if (old?.state === state) continue;
      this.lastTitles.set(id, title);
      if (old) (old.title === title ? this.#writtenAgain : this.#replaced).add(old.title);
    }
  }

  /** Somebody saw this title and typed another, so whatever the clocks say it must not come back. */
  isOutdated(title: string): boolean {
    return this.#replaced.has(title) && !this.#writtenAgain.has(title);
  }

  /** Looks at what each batch does to the device. */
  watch(device: TestDevice): TestDevice {
    const { sync } = device;
    const apply = sync.apply.bind(sync);
    sync.apply = (from, batch) => {
      const before = liveWork(device);
      const result = apply(from, batch);
      const isRemoved = (id: string) =>
        this.removed.has(id) || device.column('SELECT parent_id FROM tasks WHERE id = ?', id).some(isRemoved);
      const lost = goneFrom(device, before).filter((id) => !isRemoved(id));
      this.losses.push(...lost, ...device.column(WITHOUT_FILE));
      return result;
    };
    return device;
  }
}

/** What is no longer live although its workspace is. */
function goneFrom(device: TestDevice, before: ReadonlyMap<string, string>): string[] {
  const now = liveWork(device);
  const workspaces = new Set(device.column('SELECT id FROM workspaces WHERE deleted_at IS NULL'));
  return [...before].flatMap(([id, home]) => (now.has(id) || !workspaces.has(home) ? [] : [id]));
}

/** Pulls in small batches that are applied late, applied twice, and cut off. */
class Network {
  readonly carried: SyncBatch[] = [];
  readonly #links = new Map<string, { batches: Generator<SyncBatch>; onItsWay?: SyncBatch }>();

  step(to: TestDevice, from: TestDevice, random: Random): void {
    const name = to.id + from.id;
    const link = this.#links.get(name) ?? {
      batches: batchesFor(to, from, { maxRows: random.between(1, 40) }),
    };
    this.#links.set(name, link);
    if (link.onItsWay) {
      this.carried.push(link.onItsWay);
      to.sync.apply(from.id, link.onItsWay);
      if (random.chance(0.1)) to.sync.apply(from.id, link.onItsWay);
    }
    link.onItsWay = link.batches.next().value;
    if (!link.onItsWay || random.chance(0.1)) this.#links.delete(name);
    if (random.chance(0.3)) fetchFiles(to, from);
  }

  cut({ id }: TestDevice): void {
    for (const name of this.#links.keys()) if (name.includes(id)) this.#links.delete(name);
  }
}

/** The stored files that `device` has to have, and has not. */
const missingFiles = ({ namedFiles, fileStore }: TestDevice) =>
  [...namedFiles()].filter((id) => !fileStore.contents.has(id));

function fetchFiles(to: TestDevice, from: TestDevice): void {
  const offered = from.namedFiles();
  for (const id of missingFiles(to)) {
    const content = offered.has(id) && from.fileStore.contents.get(id);
    if (content) to.fileStore.contents.set(id, content);
  }
}

interface Circumstances {
  clocksAhead?: number[];
  /** Workspaces are removed, and devices are restored from backups. */
  isRough?: boolean;
}

async function play(seed: number, { clocksAhead = [0, 0, 0], isRough = false }: Circumstances = {}) {
  const random = createRandom(seed);
  ids.next = random.next;
  const story = new Story();
  const network = new Network();
  const devices = ['a', 'b', 'c'].map((id, index) => story.watch(openTestDevice(id, clocksAhead[index])));
  const first = devices[0]!;
  first.workspaces.create({ name: 'Công ty', kind: 'company', color });
  const secret = first.workspaces.create({ name: 'Riêng', kind: 'custom', color }).id;
  first.workspaces.update({ id: secret, syncEnabled: false });
  first.tasks.create({ workspaceId: secret, title: 'Bí mật' });
  const workspaces = (device: TestDevice) =>
    device.column('SELECT id FROM workspaces WHERE deleted_at IS NULL AND id <> ?', secret);

  const backups = devices.map((device) => device.backUp());
  for (let step = 0; step < STEPS; step++) {
    const index = random.between(0, devices.length - 1);
    if (isRough && random.chance(0.02)) backups[index] = devices[index]!.backUp();
    if (isRough && random.chance(0.03)) {
      const { id, aheadMs } = devices[index]!;
      devices[index] = story.watch(openTestDevice(id, aheadMs, backups[index]));
      network.cut(devices[index]);
    }
    const device = devices[index]!;
    const workspaceId = random.pick(workspaces(device));
    const title = `Việc ${step}`;
    await story.note(device, () => {
      if (isRough && random.chance(0.05)) {
        return random.chance(0.5)
          ? device.workspaces.remove({ id: workspaceId })
          : device.workspaces.create({ name: title, kind: 'company', color });
      }
      if (random.chance(0.4)) return editFiles(device, workspaceId, title, random);
      return edit(device, workspaceId, title, random, { isRepeating: isRough });
    });
    while (random.chance(0.5))
      network.step(device, random.pick(devices.filter((other) => other !== device)), random);
  }
  settle(...devices);
  for (const device of devices) {
    for (const id of workspaces(device)) device.workspaces.update({ id, syncEnabled: true });
  }
  settle(...devices);
  for (const to of [...devices, ...devices]) for (const from of devices) fetchFiles(to, from);
  return { devices, story, network, secret };
}

function expectInStep({ devices, story, network, secret }: Awaited<ReturnType<typeof play>>) {
  const [first, ...others] = devices as [TestDevice, ...TestDevice[]];
  expect(story.losses).toEqual([]);
  const removedUnshared = 'SELECT id FROM workspaces WHERE deleted_at NOTNULL AND sync_enabled = 0';
  const apart = [secret, ...devices.flatMap((device) => device.column(removedUnshared))];
  for (const other of others) expect(contentOf(other.db, apart)).toEqual(contentOf(first.db, apart));
  expect(
    network.carried.flatMap(({ rows }) => rows).filter(({ row }) => row.workspace_id === secret),
  ).toEqual([]);
  const offBoard =
    'SELECT tasks.id FROM tasks JOIN task_statuses AS s ON s.id = status_id WHERE s.deleted_at NOTNULL';
  expect(first.column(offBoard)).toEqual([]);
  expect(first.column(`${STEPS_OF_TASKS} step.deleted_at IS NULL AND task.deleted_at NOTNULL`)).toEqual([]);
  const gone = first.column(`${STEPS_OF_TASKS} step.deleted_at NOTNULL AND task.deleted_at IS NULL`);
  expect(gone.filter((id) => !story.removed.has(id))).toEqual([]);
  // A user can delete the only copy of a content for good; the sync never does.
  const held = new Set(devices.flatMap(({ fileStore }) => [...fileStore.contents.keys()]));
  expect(devices.flatMap(missingFiles).filter((id) => held.has(id))).toEqual([]);
}

/** These have found mistakes. After a change to the rules it is worth running the first few hundred. */
const SEEDS = process.env.QOR_SYNC_SEEDS
  ? Array.from({ length: Number(process.env.QOR_SYNC_SEEDS) }, (_, index) => index + 1)
  : [10, 19, 31];

describe('three devices that are edited at random', () => {
  it.each(SEEDS)('end with the same rows, each task as it was written last (seed %i)', async (seed) => {
    const played = await play(seed);
    expectInStep(played);
    const titles = [...tasksOf(played.devices[2]!)].map(([id, { title }]) => [id, title] as const);
    expect(new Map(titles)).toEqual(played.story.lastTitles);
  });

  it.each(SEEDS)('lose no edit to one that it replaced, with clocks days apart (seed %i)', async (seed) => {
    const played = await play(-seed, { clocksAhead: [0, 3 * DAY_MS, -3_600_000] });
    expectInStep(played);
    const titles = [...tasksOf(played.devices[2]!).values()].map(({ title }) => title);
    expect(titles).toHaveLength(played.story.lastTitles.size);
    expect(titles.filter((title) => played.story.isOutdated(title))).toEqual([]);
  });

  it.each(SEEDS)('keep all work through removed workspaces and restored backups (seed %i)', async (seed) => {
    expectInStep(await play(seed, { isRough: true }));
  });
});
