import { useEffect, useState } from 'react';
import { createStore, useStore } from 'zustand';
import type { IpcPayload } from '../../../shared/ipc-contract';
import type { DesignProgress, DraftState, FieldProblems } from '../../../shared/records/designs';
import { type RunAction, useAction } from '../../client/use-action';
import { useSettling } from '../../client/use-settling';

const KEEP_DELAY_MS = 400;

export type SheetEditObject = IpcPayload<'templates', 'edit'>['edit'];
export type WordEditObject = IpcPayload<'templates', 'editWord'>['edit'];

/** What the fields of both designers have in common: an edit of the file moves their places. */
interface Placed {
  id: string;
  sheet: string;
  cell: string;
}

interface DesignState {
  name: string;
  /** The fields as the designer edits them. */
  drafts: Placed[];
}

/** The calls of `ipcClient.templates` or `ipcClient.reportTemplates`. */
interface DesignSource<Values, Field> {
  keepDesign(payload: { id: string; values: Values }): Promise<{ problems: FieldProblems }>;
  edit(payload: {
    id: string;
    sheet: string;
    edit: SheetEditObject;
    values: Values;
  }): Promise<DraftState<Field>>;
  editWord?(payload: { id: string; edit: WordEditObject; values: Values }): Promise<DraftState<Field>>;
  undo(payload: { id: string }): Promise<DraftState<Field>>;
  redo(payload: { id: string }): Promise<DraftState<Field>>;
  save(payload: { id: string; values: Values }): Promise<unknown>;
  discardDesign(payload: { id: string }): Promise<unknown>;
}

/** What differs between the designers. */
export interface DesignAdapter<Design, State extends DesignState, Values, Field extends Placed> {
  source: DesignSource<Values, Field>;
  toState(design: Design): State;
  toValues(state: State): Values;
}

interface OpenedDesign extends DesignProgress {
  id: string;
  problems: FieldProblems;
}

interface DesignStatus extends DesignProgress {
  problems: FieldProblems;
  isSaving: boolean;
}

/** The calls that change the design's file. Only the edit queue makes them, one at a time. An edit gives whether it was done. */
interface FileCalls {
  edit(sheet: string, edit: SheetEditObject): Promise<boolean>;
  editWord(edit: WordEditObject): Promise<boolean>;
  step(direction: 'undo' | 'redo'): Promise<void>;
}

/** All that a session offers whatever its state is made of. */
export interface DesignControls extends DesignStatus {
  /** The name is not blank. */
  canSave: boolean;
  file: FileCalls;
  /** Sends the values now, unless the main process has them. */
  keep(): Promise<void>;
  /** Always current. */
  hasUnsaved(): boolean;
  /** Makes the design count as unsaved while an editor holds text. The function that it gives ends that. */
  holdUnsaved(): () => void;
  /** False after a failure. Neither this nor `discard` waits for queued edits. */
  save(): Promise<boolean>;
  discard(): Promise<true>;
}

export type DesignSession<State extends DesignState> = State &
  DesignControls & {
    change(patch: (state: State) => Partial<State>): void;
    changeFields(next: (drafts: State['drafts']) => State['drafts']): void;
  };

/** The drafts with the places that an edit gave them. One that the user has put elsewhere meanwhile stays there. */
function withMovedPlaces(
  drafts: readonly Placed[],
  sent: readonly Placed[],
  moved: readonly Placed[],
): Placed[] {
  const byId = (fields: readonly Placed[]) => new Map(fields.map((field) => [field.id, field]));
  const [before, after] = [byId(sent), byId(moved)];
  return drafts.map((draft) => {
    const [was, cell] = [before.get(draft.id), after.get(draft.id)?.cell];
    const hasMoved =
      was?.cell === draft.cell && was.sheet === draft.sheet && cell !== undefined && cell !== draft.cell;
    return hasMoved ? { ...draft, cell } : draft;
  });
}

/**
 * The values of one design, and what the main process knows of them.
 *
 * The user goes on typing while calls are under way, and the main process takes the calls of a template in the order
 * they were sent. So `isKept` turns true when a call that carries the values is sent, not when it is answered: a keep
 * follows such a call only with something typed since, and can't undo what that call did.
 */
function openSession<Design extends OpenedDesign, State extends DesignState, Values, Field extends Placed>(
  design: Design,
  { source, toState, toValues }: DesignAdapter<Design, State, Values, Field>,
  run: RunAction,
) {
  const { id, problems, isDirty, canUndo, canRedo, revision } = design;
  const store = createStore<DesignStatus & { state: State; held: number }>(() => ({
    ...{ state: toState(design), held: 0 },
    ...{ problems, isDirty, canUndo, canRedo, revision, isSaving: false },
  }));
  const { getState: now, setState: show } = store;
  let isKept = true;
  let isEditUnderWay = false;
  let timer: ReturnType<typeof setTimeout> | undefined;

  function keepSoon(): void {
    isKept = false;
    clearTimeout(timer);
    timer = setTimeout(keep, KEEP_DELAY_MS);
  }

  /** After a failure the values are sent again only with the next change. */
  async function keep(): Promise<void> {
    if (isKept) return;
    isKept = true;
    const reply = await run(() => source.keepDesign({ id, values: toValues(now().state) }));
    if (reply) show({ problems: reply.problems });
  }

  async function sendValues<Reply>(call: (values: Values) => Promise<Reply>) {
    const [sent, wasKept] = [now().state, isKept];
    isKept = true;
    const result = await run(async () => ({ reply: await call(toValues(sent)), sent }));
    if (!result && !wasKept && now().isDirty) keepSoon();
    return result;
  }

  function adopt(
    { problems, canUndo, canRedo, revision }: DraftState<Field>,
    drafts: readonly Placed[],
  ): void {
    const state = { ...now().state, drafts };
    // The draft that follows a save counts from 0 again, and previews load only for a number they haven't seen.
    show({
      state,
      problems,
      canUndo,
      canRedo,
      revision: Math.max(revision, now().revision + 1),
      isDirty: true,
    });
  }

  async function sendEdit(call: (values: Values) => Promise<DraftState<Field>>): Promise<boolean> {
    isEditUnderWay = true;
    const result = await sendValues(call);
    isEditUnderWay = false;
    if (!result) return false;
    const { reply, sent } = result;
    const { state } = now();
    adopt(reply, withMovedPlaces(state.drafts, sent.drafts, reply.fields));
    if (state !== sent) keepSoon();
    return true;
  }

  /** Asked when its turn comes: a held key queues more steps than there are. */
  async function step(direction: 'undo' | 'redo'): Promise<void> {
    if (!(direction === 'undo' ? now().canUndo : now().canRedo)) return;
    // Undo and redo move the fields that the main process has, so it gets the present ones first.
    void keep();
    await sendEdit(() => source[direction]({ id }));
  }

  function change(patch: (state: State) => Partial<State>): void {
    const { state } = now();
    show({ state: { ...state, ...patch(state) }, isDirty: true });
    keepSoon();
  }

  async function save(): Promise<boolean> {
    show({ isSaving: true });
    const result = await sendValues((values) => source.save({ id, values }));
    show({ isSaving: false });
    if (!result) return false;
    show({ isDirty: now().state !== result.sent, canUndo: false, canRedo: false });
    return true;
  }

  async function discard(): Promise<true> {
    isKept = true;
    show({ isDirty: false, canUndo: false, canRedo: false });
    await run(() => source.discardDesign({ id }));
    return true;
  }

  const file: FileCalls = {
    edit: (sheet, edit) => sendEdit((values) => source.edit({ id, sheet, edit, values })),
    editWord: (edit) => sendEdit((values) => source.editWord!({ id, edit, values })),
    step,
  };
  const changeFields = (next: (drafts: State['drafts']) => State['drafts']) =>
    change(({ drafts }) => ({ drafts: next(drafts) }) as Partial<State>);
  const hasUnsaved = () => now().isDirty || now().held > 0;
  function holdUnsaved(): () => void {
    show({ held: now().held + 1 });
    return () => show({ held: now().held - 1 });
  }

  /** Takes over a design changed on another computer if nothing is unsaved here: the next save would undo that change. */
  function follow(loaded: Design): void {
    if (now().isDirty || isEditUnderWay || loaded.isDirty) return;
    const state = toState(loaded);
    // What was just saved here stays as it was typed.
    if (JSON.stringify(toValues(state)) !== JSON.stringify(toValues(now().state))) show({ state });
  }

  const actions = { keep, file, change, changeFields, hasUnsaved, holdUnsaved, save, discard };
  return { store, follow, actions };
}

/** Starts from the design as it was loaded; a designer that is to start again gets a new key. */
export function useDesignSession<
  Design extends OpenedDesign,
  State extends DesignState,
  Values,
  Field extends Placed,
>(design: Design, adapter: DesignAdapter<Design, State, Values, Field>): DesignSession<State> {
  const run = useAction();
  const [{ store, follow, actions }] = useState(() => openSession(design, adapter, run));
  const { state, held, ...status } = useStore(store);

  // The timer dies with the page, and the question before quitting is asked only for what was kept.
  useSettling(actions.keep);
  useEffect(() => () => void actions.keep(), [actions]);

  useEffect(() => follow(design), [follow, design]);

  // A save answers no problems, and may have taken the place of a keep: the design loaded after it has them.
  useEffect(() => {
    if (!status.isDirty) store.setState({ problems: design.problems });
  }, [store, status.isDirty, design.problems]);

  const isDirty = status.isDirty || held > 0;
  return { ...state, ...status, ...actions, isDirty, canSave: state.name.trim() !== '' };
}
