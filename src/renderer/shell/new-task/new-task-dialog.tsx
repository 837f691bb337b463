import { laterDay } from '@qor/core/dates';
import { MAX_TITLE_LENGTH } from '@qor/core/documents';
import { MAX_NOTES_LENGTH } from '@qor/core/limits';
import { type FormEvent, useState } from 'react';
import { useLocation } from 'react-router';
import { useAppState } from '../../client/app-state';
import { ipcClient } from '../../client/ipc-client';
import { useUiStore } from '../../client/ui-state';
import { useBusy } from '../../client/use-busy';
import { useToday } from '../../client/use-now';
import { useQuery } from '../../client/use-query';
import { ClassificationFields } from '../../screens/classifications/classification-fields';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { DateInput } from '../../ui/date-input';
import { Field } from '../../ui/field';
import { Select, TextArea, TextInput } from '../../ui/inputs';
import { Modal } from '../../ui/modal';
import './new-task-dialog.css';

interface TaskDates {
  startDate: string | null;
  dueDate: string | null;
}

/** A start of today is left to the main process: a task that was due earlier can't begin today. */
function newTaskDates({ startDate, dueDate }: TaskDates, today: string): TaskDates {
  return { startDate: startDate === today ? null : startDate, dueDate };
}

/** The workspaces that take new tasks, and the one that the user is looking at, else the first. */
function useWorkspaceChoices() {
  const { pathname } = useLocation();
  const workspaces = useAppState((state) => state.workspaces).filter(({ isArchived }) => !isArchived);
  const [, section, openId] = pathname.split('/');
  const open = workspaces.find(({ id }) => section === 'w' && id === openId);
  return { workspaces, first: open ?? workspaces[0] };
}

export function NewTaskDialog() {
  const { closeDialog, openTask, dialogProps } = useUiStore.getState();
  const today = useToday();
  const { workspaces, first } = useWorkspaceChoices();
  const [isBusy, whileBusy] = useBusy();
  const [form, setForm] = useState({
    title: '',
    workspaceId: first?.id ?? '',
    startDate: today as string | null,
    dueDate: dialogProps.dueDate ?? null,
    priority: 0,
    notes: '',
  });
  const [options, setOptions] = useState<Readonly<Record<string, string | null>>>({});
  const change = (fields: Partial<typeof form>) => setForm((before) => ({ ...before, ...fields }));

  const { workspaceId, title, startDate, dueDate } = form;
  const { data: details } = useQuery(() => ipcClient.workspaces.details({ id: workspaceId }), workspaceId);
  const isBlank = !title.trim();

  async function create(onCreated: (task: { id: string }) => void): Promise<void> {
    if (isBlank) return;
    const task = await whileBusy(() =>
      ipcClient.tasks.create({
        ...form,
        ...newTaskDates(form, today),
        classify: Object.entries(options).map(([classificationId, optionId]) => ({
          classificationId,
          optionId,
        })),
      }),
    );
    if (task) onCreated(task);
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
      onClose={closeDialog}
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
            onChange={({ target }) => {
              change({ workspaceId: target.value });
              setOptions({});
            }}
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
              value={startDate}
              // Today is offered also for what was due before: the main process puts that start right.
              max={dueDate ? laterDay(dueDate, today) : undefined}
              onChange={(day) => change({ startDate: day })}
            />
          </Field>
          <Field label={uiTexts.task.dueDate}>
            <DateInput value={dueDate} onChange={(day) => change({ dueDate: day })} />
          </Field>
          <Field label={uiTexts.task.priority}>
            <Select
              value={form.priority}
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
            values={options}
            onChange={(classificationId, optionId) =>
              setOptions((before) => ({ ...before, [classificationId]: optionId }))
            }
          />
        )}
        <Field label={uiTexts.task.notes}>
          <TextArea
            rows={3}
            maxLength={MAX_NOTES_LENGTH}
            value={form.notes}
            onChange={({ target }) => change({ notes: target.value })}
          />
        </Field>
        <div className="new-task__buttons">
          <Button
            variant="secondary"
            disabled={isBlank || isBusy}
            onClick={({ currentTarget }) => {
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
