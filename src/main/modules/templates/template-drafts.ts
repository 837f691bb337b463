import { DomainError, ErrorCode } from '@qor/core/errors';
import type { DesignProgress, DraftState, FieldProblems } from '../../../shared/records/designs';
import { Mutex } from '../../base/mutex';

const MAX_STEPS = 50;
/** Of the files that the undo steps of one draft hold together. */
const MAX_STEP_BYTES = 100 * 1024 * 1024;

/** A design at one moment. A step holds the whole file, so nothing is worked out to go back to it. */
interface DraftStep<Values> {
  /** Null while no edit has touched the saved file. */
  bytes: Uint8Array | null;
  /** What the window sent last; null while nothing was entered. */
  values: Values | null;
}

export interface TemplateDraft<Values> extends DraftStep<Values> {
  /** The saved file that the draft started from. */
  readonly baseFileId: string;
  /** Oldest first. */
  steps: DraftStep<Values>[];
  /** In the order of undoing. */
  undone: DraftStep<Values>[];
  revision: number;
}

interface SavedTemplate {
  id: string;
  workbookFileId: string;
}

/**
 * The unsaved designs of one kind of template, in memory alone. Saving writes a design in one step, as one new
 * version of the file however many edits it took.
 */
export class TemplateDrafts<Values> {
  readonly #drafts = new Map<string, TemplateDraft<Values>>();
  readonly #locks = new Map<string, Mutex>();
  readonly #exists: (id: string) => boolean;

  constructor(exists: (id: string) => boolean) {
    this.#exists = exists;
  }

  /** Nothing would be lost that could be saved: a template may go with its workspace, or on a paired computer. */
  get isEmpty(): boolean {
    return ![...this.#drafts].some(([id, draft]) => isDirty(draft) && this.#exists(id));
  }

  /** A draft of a file that is no longer the template's is dropped. */
  find({ id, workbookFileId }: SavedTemplate): TemplateDraft<Values> | null {
    const draft = this.#drafts.get(id);
    if (draft?.baseFileId === workbookFileId) return draft;
    this.discard(id);
    return null;
  }

  open(template: SavedTemplate): TemplateDraft<Values> {
    const draft = this.find(template) ?? {
      baseFileId: template.workbookFileId,
      bytes: null,
      values: null,
      steps: [],
      undone: [],
      revision: 0,
    };
    this.#drafts.set(template.id, draft);
    return draft;
  }

  /** Writes to one draft wait for its file, so they run one after another, in the order of their calls. */
  exclusively<T>(id: string, task: () => T | Promise<T>): Promise<T> {
    const lock = this.#locks.get(id) ?? new Mutex();
    this.#locks.set(id, lock);
    return lock.run(task);
  }

  /** Goes on to a new state; the one that the draft has becomes an undo step. */
  change(draft: TemplateDraft<Values>, bytes: Uint8Array, values: Values): void {
    const { steps } = draft;
    steps.push(stepOf(draft));
    while (steps.length > MAX_STEPS || bytesOf(steps) > MAX_STEP_BYTES) steps.shift();
    draft.undone = [];
    enter(draft, { bytes, values });
  }

  stepBack(draft: TemplateDraft<Values>): boolean {
    return move(draft, draft.steps, draft.undone);
  }

  stepForward(draft: TemplateDraft<Values>): boolean {
    return move(draft, draft.undone, draft.steps);
  }

  /** Opens the draft and takes a step in it, or refuses when there is none to take. */
  step(template: SavedTemplate, direction: 'undo' | 'redo'): TemplateDraft<Values> {
    const draft = this.open(template);
    if (direction === 'undo' ? this.stepBack(draft) : this.stepForward(draft)) return draft;
    throw new DomainError(ErrorCode.INVALID_STATE, `There is nothing to ${direction}`);
  }

  discard(id: string): void {
    this.#drafts.delete(id);
  }
}

/** What an opened design says of its draft, or of having none. */
export function progressOf(draft: TemplateDraft<unknown> | null): DesignProgress {
  if (!draft) return { isDirty: false, canUndo: false, canRedo: false, revision: 0 };
  const { steps, undone, revision } = draft;
  return { isDirty: isDirty(draft), canUndo: steps.length > 0, canRedo: undone.length > 0, revision };
}

/** The answer to an edit, an undo or a redo. */
export function draftState<Field>(
  draft: TemplateDraft<unknown>,
  fields: Field[],
  problems: FieldProblems,
): DraftState<Field> {
  const { canUndo, canRedo, revision } = progressOf(draft);
  return { fields, problems, canUndo, canRedo, revision };
}

function isDirty({ bytes, values }: DraftStep<unknown>): boolean {
  return bytes !== null || values !== null;
}

function stepOf<Values>({ bytes, values }: DraftStep<Values>): DraftStep<Values> {
  return { bytes, values };
}

function bytesOf(steps: readonly DraftStep<unknown>[]): number {
  return steps.reduce((sum, { bytes }) => sum + (bytes?.length ?? 0), 0);
}

function enter<Values>(draft: TemplateDraft<Values>, { bytes, values }: DraftStep<Values>): void {
  draft.bytes = bytes;
  draft.values = values;
  draft.revision += 1;
}

function move<Values>(draft: TemplateDraft<Values>, from: DraftStep<Values>[], to: DraftStep<Values>[]) {
  const step = from.pop();
  if (!step) return false;
  to.push(stepOf(draft));
  enter(draft, step);
  return true;
}
