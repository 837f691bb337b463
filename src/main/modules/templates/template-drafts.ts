import { DomainError, ErrorCode } from '@qor/core/errors';
import type { DesignProgress, DraftState, FieldProblems } from '../../../shared/records/designs';
import { Mutex } from '../../base/mutex';

const MAX_STEPS = 50;
/** Of the files that the undo steps of one draft hold together. */
const MAX_STEP_BYTES = 100 * 1024 * 1024;

/** A field as an edit of the file sees it. Its cell is empty while it has no place. */
export interface PlacedField {
  id: string;
  sheet: string;
  cell: string;
}

type PlaceOf = (field: Omit<PlacedField, 'id'>) => string;

export interface EditedFile {
  bytes: Uint8Array;
  /** Where the edit moved the place of a field; empty when it deleted it. */
  placeAfter: PlaceOf;
  /** Where the place of a field was before the edit; empty when the edit made it. */
  placeBefore: PlaceOf;
}

/**
 * The way over an edit of the file, back or forth. Only the file is taken from there: what was typed beside it since
 * stays, and the fields go along to where their places are on the other side.
 */
interface DraftStep {
  /** The whole file, so nothing is worked out to go to it; null for the saved one. */
  bytes: Uint8Array | null;
  placeThere: PlaceOf;
  placeHere: PlaceOf;
  /**
   * Where the fields stood there that have come from there, by `placeKey`. It alone knows the places that the edit
   * deleted. A field that was made or put elsewhere since is not found here.
   */
  places: ReadonlyMap<string, string>;
}

const placeKey = ({ id, sheet, cell }: PlacedField) => [id, cell, sheet].join();

export interface TemplateDraft<Values> {
  /** The saved file that the draft started from. */
  readonly baseFileId: string;
  /** Null while no edit has touched the saved file. */
  bytes: Uint8Array | null;
  /** What the window sent last; null while nothing was entered. */
  values: Values | null;
  /** Oldest first. */
  steps: DraftStep[];
  /** In the order of undoing. */
  undone: DraftStep[];
  revision: number;
}

/** Changes the fields that are among the values of a design. */
type MapFields<Values> = (
  values: Values,
  change: <Field extends PlacedField>(field: Field) => Field,
) => Values;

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
  readonly #mapFields: MapFields<Values>;

  constructor(exists: (id: string) => boolean, mapFields: MapFields<Values>) {
    this.#exists = exists;
    this.#mapFields = mapFields;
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

  /** Takes an edit of the file over; `values` are those that stood beside the file before it. */
  change(draft: TemplateDraft<Values>, values: Values, { bytes, placeAfter, placeBefore }: EditedFile): void {
    const { steps } = draft;
    draft.values = values;
    steps.push(
      this.#cross(draft, { bytes, placeThere: placeAfter, placeHere: placeBefore, places: new Map() }),
    );
    while (steps.length > MAX_STEPS || bytesOf(steps) > MAX_STEP_BYTES) steps.shift();
    draft.undone = [];
  }

  stepBack(draft: TemplateDraft<Values>): boolean {
    return this.#move(draft, draft.steps, draft.undone);
  }

  stepForward(draft: TemplateDraft<Values>): boolean {
    return this.#move(draft, draft.undone, draft.steps);
  }

  #move(draft: TemplateDraft<Values>, from: DraftStep[], to: DraftStep[]): boolean {
    const step = from.pop();
    if (step) to.push(this.#cross(draft, step));
    return step !== undefined;
  }

  /** Answers the way back. */
  #cross(draft: TemplateDraft<Values>, { bytes, placeThere, placeHere, places }: DraftStep): DraftStep {
    const left = new Map<string, string>();
    const wayBack = { bytes: draft.bytes, placeThere: placeHere, placeHere: placeThere, places: left };
    draft.values = this.#mapFields(draft.values!, (field) => {
      const cell = places.get(placeKey(field)) ?? (field.cell && placeThere(field));
      const moved = { ...field, cell };
      left.set(placeKey(moved), field.cell);
      return moved;
    });
    draft.bytes = bytes;
    draft.revision += 1;
    return wayBack;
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

function isDirty({ bytes, values }: TemplateDraft<unknown>): boolean {
  return bytes !== null || values !== null;
}

function bytesOf(steps: readonly DraftStep[]): number {
  return steps.reduce((sum, { bytes }) => sum + (bytes?.length ?? 0), 0);
}
