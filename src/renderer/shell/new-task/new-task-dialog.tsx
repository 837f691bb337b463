/*
 * Shows the form for a new task and sends it to the main process. The fields live in a draft that
 * outlasts the component, so text survives when the dialog goes without being cancelled. Creating
 * has two stages: options still being typed are made first, then the task is sent with their ids.
 * Only a created task drops the draft; after that the caller's callback either closes the dialog
 * or opens the task. The workspace is checked on each render, because a kept draft can name one
 * that no longer takes tasks.
 */
import { laterDay } from '@qor/core/dates';
import { MAX_TITLE_LENGTH } from '@qor/core/documents';
import { MAX_NOTES_LENGTH } from '@qor/core/limits';
import { type FormEvent, useLayoutEffect, useState } from 'react';
import { useLocation } from 'react-router';
import { useAppState } from '../../client/app-state';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useBusy } from '../../client/use-busy';
import { useDraft } from '../../client/use-draft';
import { useToday } from '../../client/use-now';
import { useQuery } from '../../client/use-query';
import {
  ClassificationFields,
  type UnmadeOptions,
} from '../../screens/classifications/classification-fields';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { DateInput } from '../../ui/date-input';
import { Field } from '../../ui/field';
import { Select, TextArea, TextInput } from '../../ui/inputs';
import { Modal } from '../../ui/modal';
import './new-task-dialog.css';

interface NewTask {
  title: string;
  workspaceId: string;
  /** Until somebody changes it, it is today's, however long the text waits. */
  startDate: string | null | undefined;
  dueDate: string | null;
  /**
   * The position of the chosen name in the list of priority texts, starting at 0.
   */
  priority: number;
  notes: string;
  /** The chosen option of each classification, by the classification's id. */
  options: Readonly<Record<string, string | null>>;
}

/** The workspaces that take new tasks, and the one that the user is looking at, else the first. */
function useWorkspaceChoices() {
  const { pathname } = useLocation();
  const workspaces = useAppState((state) => state.workspaces).filter(({ isArchived }) => !isArchived);
  // The path starts with a slash, so the first part is empty and skipped: /w/a/board gives section
  // w and openId a, while /documents gives no openId.
  const [, section, openId] = pathname.split('/');
  const open = workspaces.find(({ id }) => section === 'w' && id === openId);
  // Undefined when no workspace is open for tasks, which callers have to allow for.
  return { workspaces, first: open ?? workspaces[0] };
}

export function NewTaskDialog() {
  // Read once per render without subscribing, so a change of the store alone doesn't draw the form
  // again.
  const { closeDialog, openTask, dialogProps } = useUiStore.getState();
  const today = useToday();
  const { workspaces, first } = useWorkspaceChoices();
  const [isBusy, whileBusy] = useBusy();
  // Filled by ClassificationFields with functions, each of which makes an option that is typed but
  // not made yet. The set keeps its identity for the dialog's life, so create sees what is in it
  // at that moment.
  const [unmadeOptions] = useState<UnmadeOptions>(() => new Set());
  const { fields, change, latest, drop } = useDraft<NewTask>(
    'newTask',
    ['title', 'notes'],
    () => ({
      title: '',
      workspaceId: first?.id ?? '',
      startDate: undefined,
      dueDate: null,
      priority: 0,
      notes: '',
      options: {},
    }),
    dialogProps,
  );
  // The default replaces only undefined, a start that nobody touched. A cleared date is null and
  // stays empty.
  const { workspaceId, title, startDate = today, dueDate } = fields;
  // That of a kept text may have been archived meanwhile.
  const isGone = workspaces.every(({ id }) => id !== workspaceId);
  // Runs after every render but settles at once, since the new id is in the list and isGone turns
  // false. As a layout effect it acts before the browser paints. The options go too, because their
  // ids belong to the old workspace. With no open workspace, isGone is true but first is
  // undefined, and nothing changes.
  useLayoutEffect(() => {
    if (isGone && first) change({ workspaceId: first.id, options: {} });
  });
  // After a change of workspace the data may still be the former one's, so the fields below are
  // drawn only when details.id matches.
  const { data: details } = useQuery(() => ipcClient.workspaces.details({ id: workspaceId }), workspaceId);
  const isBlank = !title.trim();

  async function create(onCreated: (task: { id: string }) => void): Promise<void> {
    // The required attribute accepts a title made of spaces, so this check is needed for the
    // submit button and the Enter key.
    if (isBlank) return;
    const task = await whileBusy(async () => {
      // All pending options are made side by side, and each one has to be settled before the task
      // can name it.
      const areMade = await Promise.all([...unmadeOptions].map((make) => make()));
      // An option that couldn't be made stops the task, which would otherwise be created without
      // it.
      if (areMade.includes(false)) return undefined;
      // The fields of this render are out of date by now: making an option has changed the draft.
      // In the case of an option o2 made just above, only latest() contains its id.
      const { options, startDate: start = today, ...form } = latest();
      return ipcClient.tasks.create({
        ...form,
        // A start of today is left to the main process: a task that was due earlier can't begin today.
        startDate: start === today ? null : start,
        classify: Object.entries(options).map(([classificationId, optionId]) => ({
          classificationId,
          optionId,
        })),
      });
    });
    // No task means that an option failed or the request brought none. The draft and the dialog
    // stay as they are.
    if (!task) return;
    // Dropped before the callback takes the dialog away, so that the next new task starts empty.
    drop();
    onCreated(task);
  }

  function submit(event: FormEvent): void {
    event.preventDefault();
    void create(closeDialog);
  }

  return (
    <Modal
      title={uiTexts.nav.newTask}
      placement="top"
      width={560}
      className="new-task-dialog"
      onClose={(isCancelled) => {
        // A closing that isn't a cancel, such as a click outside the dialog, keeps the text for
        // the next time.
        if (isCancelled) drop();
        closeDialog();
      }}
    >
      <form className="new-task" onSubmit={submit}>
        <Field label={uiTexts.task.title}>
          <TextInput
            autoFocus
            required
            maxLength={MAX_TITLE_LENGTH}
            value={title}
            onChange={({ target }) => change({ title: target.value })}
          />
        </Field>
        <Field label={uiTexts.task.workspace}>
          <Select
            value={workspaceId}
            onChange={({ target }) => change({ workspaceId: target.value, options: {} })}
          >
            {workspaces.map(({ id, name }) => (
              <option key={id} value={id}>
                {name}
              </option>
            ))}
          </Select>
        </Field>
        <div className="new-task__row">
          <Field label={uiTexts.task.startDate}>
            <DateInput
              kind="start"
              value={startDate}
              // Today is offered also for what was due before: the main process puts that start right.
              max={dueDate ? laterDay(dueDate, today) : undefined}
              onChange={(day) => change({ startDate: day })}
            />
          </Field>
          <Field label={uiTexts.task.dueDate}>
            <DateInput kind="deadline" value={dueDate} onChange={(day) => change({ dueDate: day })} />
          </Field>
          <Field label={uiTexts.task.priority}>
            <Select
              value={fields.priority}
              onChange={({ target }) => change({ priority: Number(target.value) })}
            >
              {uiTexts.task.priorities.map((name, priority) => (
                <option key={name} value={priority}>
                  {name}
                </option>
              ))}
            </Select>
          </Field>
        </div>
        {details?.id === workspaceId && (
          <ClassificationFields
            key={workspaceId}
            classifications={details.classifications}
            values={fields.options}
            unmade={unmadeOptions}
            onChange={(classificationId, optionId) =>
              change({ options: { ...latest().options, [classificationId]: optionId } })
            }
          />
        )}
        <Field label={uiTexts.task.notes}>
          <TextArea
            rows={3}
            maxLength={MAX_NOTES_LENGTH}
            value={fields.notes}
            onChange={({ target }) => change({ notes: target.value })}
          />
        </Field>
        <div className="new-task__buttons">
          <Button
            variant="secondary"
            disabled={isBlank || isBusy}
            onClick={({ currentTarget }) => {
              // This path doesn't go through the form's submit event, so the browser's checks have
              // to be asked for. The button sits inside the form, hence form is never null here.
              if (currentTarget.form!.reportValidity()) void create(({ id }) => openTask(id));
            }}
          >
            {uiTexts.task.addStages}
          </Button>
          <Button type="submit" disabled={isBusy}>
            {uiTexts.common.add}
          </Button>
        </div>
      </form>
    </Modal>
  );
}
