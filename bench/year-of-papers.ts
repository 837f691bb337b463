/*
 * Fills a database with a year of official papers, made through the program's own services: each
 * paper may get files, a reminder and a course of status changes. One transaction holds it all;
 * the custom statuses are made first, then the papers in the order of their days. The services
 * share a clock that reads one field, so moving that field sets the moment of whatever they do
 * next. The choices come from a seeded generator, so adding or reordering draws changes all the
 * data that follows.
 */
import { randomUUID } from 'node:crypto';
import { addDays, MINUTE_MS, startOfDay, toDateKey } from '@qor/core/dates';
import { DocumentStatus } from '@qor/core/documents';
import { createFontMetrics } from '@qor/office/font-metrics';
import { Mutex } from '../src/main/base/mutex';
import type { Database } from '../src/main/database/connection';
import { FileStore } from '../src/main/files/file-store';
import { DocumentFileService } from '../src/main/modules/documents/document-file-service';
import { DocumentReminderService } from '../src/main/modules/documents/document-reminder-service';
import { DocumentRepository } from '../src/main/modules/documents/document-repository';
import { DocumentService } from '../src/main/modules/documents/document-service';
import { DocumentStatusService } from '../src/main/modules/labels/document-status-service';
import type { WorkspaceDetails } from '../src/shared/records/workspaces';
import { createRandom, type Random } from './office/random';
import { CLIENTS, notes } from './office/texts';
import type { YearOfWork } from './year-of-work';

const DAYS = 365;
const WORKING_MINUTES = 9 * 60;

const NAMED_STATUSES = [
  { name: 'Chờ khách ký', color: 'amber', baseStatus: DocumentStatus.PENDING },
  { name: 'Đã nộp qua mạng', color: 'blue', baseStatus: DocumentStatus.SUBMITTED },
  { name: 'Cơ quan thuế chấp nhận', color: 'green', baseStatus: DocumentStatus.APPROVED },
] as const;

/** The way of most papers, from the first draft on. */
const STATUS_COURSE = [
  DocumentStatus.PENDING,
  DocumentStatus.SUBMITTED,
  DocumentStatus.REVIEWING,
  DocumentStatus.APPROVED,
  DocumentStatus.ARCHIVED,
] as const;

export interface PapersOptions {
  documents?: number;
  /** The moment at which the year ends. */
  until?: number;
  seed?: number;
}

/** Adds the official papers of a year to the work of that year. Their files are recorded but not stored. */
export function addYearOfPapers(db: Database, year: YearOfWork, options: PapersOptions = {}): string[] {
  // The default seed differs from the one in makeYearOfWork, so the two do not draw the same
  // sequence.
  const { documents = 3_000, until = Date.now(), seed = 2 } = options;
  const random = createRandom(seed);
  const papers = new Papers(db, year, random, until);
  // The transaction wraps a function that is called at once. The statuses must come before the
  // papers, because #follow picks from the ids they leave behind.
  return db.transaction(() => {
    papers.nameStatuses();
    // The share runs from 0 to just below 1, while the paper's number starts at 1. Of 3,000
    // papers, the one at index 1,500 has the share 0.5 and the number 1501.
    return Array.from({ length: documents }, (_, index) => papers.write(index / documents, index + 1));
  })();
}

class Papers {
  readonly #year: YearOfWork;
  readonly #random: Random;
  readonly #until: number;
  readonly #documents: DocumentService;
  readonly #files: DocumentFileService;
  readonly #reminders: DocumentReminderService;
  readonly #statuses: DocumentStatusService;
  /**
   * Workspace id to the ids of its named statuses, filled by nameStatuses for every workspace of
   * the year.
   */
  readonly #named = new Map<string, string[]>();
  readonly #isLiveTask: (id: string, workspaceId: string) => boolean;
  /**
   * The simulated moment in milliseconds. #begin sets it for each paper and #follow moves it on;
   * it may pass the end of the year.
   */
  #time = 0;

  constructor(db: Database, year: YearOfWork, random: Random, until: number) {
    // Capped, so that nothing is recorded later than the end of the year, even when #time has run
    // past it.
    const now = () => Math.min(this.#time, until);
    const repository = new DocumentRepository({ db, now });
    this.#year = year;
    this.#random = random;
    this.#until = until;
    this.#documents = new DocumentService({ db, now, repository });
    this.#reminders = new DocumentReminderService({ db, now, repository });
    this.#statuses = new DocumentStatusService({ db, now });
    this.#files = new DocumentFileService({
      db,
      now,
      documents: this.#documents,
      documentRepository: repository,
      fileStore: new FileStore({ filesDir: '', fileKey: Buffer.alloc(32), fileLock: new Mutex() }),
      metrics: () => createFontMetrics(() => null),
    });
    const liveTask = db.prepare(
      'SELECT 1 FROM tasks WHERE id = ? AND workspace_id = ? AND deleted_at IS NULL',
    );
    this.#isLiveTask = (id, workspaceId) => liveTask.get(id, workspaceId) !== undefined;
  }

  nameStatuses(): void {
    for (const { details } of this.#year.workspaces) {
      const ids = NAMED_STATUSES.map(
        (status) => this.#statuses.create({ workspaceId: details.id, ...status }).id,
      );
      this.#named.set(details.id, ids);
    }
  }

  /** One paper with its files, from a moment of the year on through some of the usual changes. */
  write(share: number, number: number): string {
    const random = this.#random;
    // A share of 0.5 gives day 183. As the share stays below 1, the highest day is 365, the last
    // of the year.
    this.#begin(Math.floor(share * (DAYS + 1)));
    const { details } = random.pick(this.#year.workspaces);
    const type = random.pick(details.documentTypes);
    const client = random.pick(CLIENTS);
    const { id } = this.#documents.create({
      workspaceId: details.id,
      title: `${type.name} ${client}`,
      typeId: type.id,
      taskId: this.#taskOf(details, share),
      number: random.chance(0.7) ? `${number}/${details.name.slice(0, 2).toUpperCase()}` : '',
      people: client,
      notes: random.chance(0.3) ? notes(random) : '',
      expiresOn: random.chance(0.2) ? addDays(this.#today, random.between(30, 400)) : null,
    });
    // Counts down, so a paper with three files registers ban-3 first and ban-1 last.
    for (let file = random.between(0, 3); file > 0; file--) this.#addFile(id, file);
    // Comes before #follow moves the time, so the reminder is counted from the paper's creation.
    // The upper bound of 9e8 ms is a little over ten days.
    if (random.chance(0.1))
      this.#reminders.add({ documentId: id, remindAt: this.#time + random.between(1, 9e8) });
    this.#follow(id, details);
    // Removal comes last, after the paper's other changes. The id is returned all the same, so the
    // list also names removed papers.
    if (random.chance(0.02)) this.#documents.remove({ id });
    return id;
  }

  get #today(): string {
    return toDateKey(new Date(this.#time));
  }

  #begin(day: number): void {
    const today = toDateKey(new Date(this.#until));
    // Day 365 is the date of the end itself and day 0 lies 365 days earlier. Papers begin between
    // 8:00 and 17:00, nine working hours later.
    const opening = startOfDay(addDays(today, day - DAYS)) + 8 * 60 * MINUTE_MS;
    this.#time = opening + this.#random.between(0, WORKING_MINUTES) * MINUTE_MS;
  }

  #taskOf({ id }: WorkspaceDetails, share: number): string | null {
    const { taskIds } = this.#year;
    // Takes the task at the same share of the creation order, so that paper and task come from
    // roughly the same part of the year. With 10,000 tasks, a share of 0.5 gives index 5,000.
    const taskId = taskIds[Math.floor(share * taskIds.length)]!;
    // The task was picked without regard to the workspace. If it belongs to another one or has
    // been deleted, the paper stays without a task.
    return this.#isLiveTask(taskId, id) ? taskId : null;
  }

  #addFile(documentId: string, version: number): void {
    const sizeBytes = this.#random.between(20_000, 3_000_000);
    this.#files.register(documentId, {
      id: randomUUID(),
      fileName: `ban-${version}.pdf`,
      sizeBytes,
      sha256: '',
    });
  }

  #follow(id: string, { id: workspaceId }: WorkspaceDetails): void {
    const random = this.#random;
    // Takes a random length from the start of the course, so a paper may stop at any stage or
    // never leave its first status.
    for (const status of STATUS_COURSE.slice(0, random.between(0, STATUS_COURSE.length))) {
      this.#time += random.between(1, 5 * 24 * 60) * MINUTE_MS;
      // Without this stop, the remaining changes would all pile up at the capped final moment.
      if (this.#time > this.#until) return;
      // Drawn even when the plain status is then used, so the calls to the generator do not depend
      // on that choice. A named status is picked freely and need not fit the stage of the course.
      const customStatusId = random.pick(this.#named.get(workspaceId)!);
      this.#documents.update(random.chance(0.3) ? { id, customStatusId } : { id, status });
    }
  }
}
