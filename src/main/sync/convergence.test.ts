import { DAY_MS } from '@qor/core/dates';
import { DomainError } from '@qor/core/errors';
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

const STEPS = 400;
/** So few that the devices keep making twins, and keep using a name again. */
const NAMES = ['Cần làm', 'Gấp', 'GẤP', 'Thuế'];
const color = 'blue';

/** One thing that a user does, through the services. `title` has never been used before. */
function edit(device: TestDevice, workspaceId: string, title: string, random: Random): void {
  const live = (table: string) =>
    device.column(`SELECT id FROM ${table} WHERE workspace_id = ? AND deleted_at IS NULL`, workspaceId);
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
  const newOption = () => options.create({ classificationId: any('classifications'), name, color });
  random.pick([
    ...[newTask, changedTask, newOption].flatMap((common) => [common, common, common]),
    () => tasks.create({ workspaceId, parentId: any('tasks'), title }),
    () => tasks.remove({ id: any('tasks') }),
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

  note(device: TestDevice, work: () => void): void {
    const before = tasksOf(device);
    try {
      work();
    } catch (error) {
      if (!(error instanceof DomainError)) throw error;
    }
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
  }
}

function play(seed: number, clocksAhead: number[]) {
  const random = createRandom(seed);
  ids.next = random.next;
  const devices = ['a', 'b', 'c'].map((id, index) => openTestDevice(id, clocksAhead[index]));
  const first = devices[0]!;
  const company = first.workspaces.create({ name: 'Công ty', kind: 'company', color }).id;
  const secret = first.workspaces.create({ name: 'Riêng', kind: 'custom', color }).id;
  first.workspaces.update({ id: secret, syncEnabled: false });
  first.tasks.create({ workspaceId: secret, title: 'Bí mật' });

  const story = new Story();
  const network = new Network();
  for (let step = 0; step < STEPS; step++) {
    const device = random.pick(devices);
    const workspaceId = random.pick([device.personalId, company]);
    story.note(device, () => edit(device, workspaceId, `Việc ${step}`, random));
    while (random.chance(0.5))
      network.step(device, random.pick(devices.filter((other) => other !== device)), random);
  }
  settle(...devices);
  for (const id of [first.personalId, company]) first.workspaces.update({ id, syncEnabled: true });
  settle(...devices);
  return { devices, story, network, secret };
}

function expectInStep({ devices, network, secret }: ReturnType<typeof play>): void {
  const [first, ...others] = devices as [TestDevice, ...TestDevice[]];
  for (const other of others) expect(contentOf(other.db)).toEqual(contentOf(first.db, secret));
  expect(
    network.carried.flatMap(({ rows }) => rows).filter(({ row }) => row.workspace_id === secret),
  ).toEqual([]);
  const offBoard =
    'SELECT tasks.id FROM tasks JOIN task_statuses AS s ON s.id = status_id WHERE s.deleted_at NOTNULL';
  expect(first.column(offBoard)).toEqual([]);
}

/** After a change to the rules it is worth running a few hundred. */
const SEEDS = Array.from({ length: Number(process.env.QOR_SYNC_SEEDS) || 6 }, (_, index) => index + 1);

describe('three devices that are edited at random', () => {
  it.each(SEEDS)('end with the same rows, each task as it was written last (seed %i)', (seed) => {
    const played = play(seed, [0, 0, 0]);
    expectInStep(played);
    const titles = [...tasksOf(played.devices[2]!)].map(([id, { title }]) => [id, title] as const);
    expect(new Map(titles)).toEqual(played.story.lastTitles);
  });

  it.each(SEEDS)('lose no edit to one that it replaced, with clocks days apart (seed %i)', (seed) => {
    const played = play(-seed, [0, 3 * DAY_MS, -3_600_000]);
    expectInStep(played);
    const titles = [...tasksOf(played.devices[2]!).values()].map(({ title }) => title);
    expect(titles).toHaveLength(played.story.lastTitles.size);
    expect(titles.filter((title) => played.story.isOutdated(title))).toEqual([]);
  });
});
