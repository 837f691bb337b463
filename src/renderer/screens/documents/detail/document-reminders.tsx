/*
 * Shows a document's reminders in its detail and lets the user add or remove them. The list comes
 * from a query keyed by the document's id, and both ways of adding, the form and the one-click
 * offer before expiry, end in the same save call with a moment in milliseconds or null ruled out
 * first. The offer is worked out anew on each render from the expiry date and today.
 */
import { addDays, dueInstant } from '@qor/core/dates';
import { formatDateTime } from '@qor/core/formats';
import { type FormEvent, useRef, useState } from 'react';
import type { DocumentRecord } from '../../../../shared/records/documents';
import '../../../ui/controls.css';
import { ipcClient } from '../../../client/ipc-client';
import { useSave } from '../../../client/use-action';
import { useToday } from '../../../client/use-now';
import { useQuery } from '../../../client/use-query';
import { uiTexts } from '../../../texts/ui-texts';
import { Button } from '../../../ui/button';
import { DateInput } from '../../../ui/date-input';
import { Field } from '../../../ui/field';
import { ReminderList } from '../../shared/drawer';
import { dropRepeatedClick } from '../../shared/drop-repeated-click';
import { TimeField } from '../../shared/time-input';
import { DetailSection } from '../../tasks/detail/detail-section';

const DEFAULT_REMINDER_TIME = '09:00';
const DAYS_BEFORE_EXPIRY = 7;

const texts = uiTexts.document;

/** The moment of a reminder before the document expires, while its day isn't over. */
function expiryReminder(expiresOn: string | null, today: string): number | null {
  // Day keys compare correctly as text. With expiry on 2027-01-08 the reminder day is 2027-01-01:
  // offered through that whole day, even after 09:00, and gone on 2027-01-02. No expiry date gives
  // null.
  const day = expiresOn && addDays(expiresOn, -DAYS_BEFORE_EXPIRY);
  return day && day >= today ? dueInstant(day, DEFAULT_REMINDER_TIME) : null;
}

export function DocumentReminders({ document }: { document: Pick<DocumentRecord, 'id' | 'expiresOn'> }) {
  const documentId = document.id;
  const save = useSave();
  const { data: reminders } = useQuery(() => ipcClient.documentReminders.list({ documentId }), documentId);
  const add = (remindAt: number) => save(() => ipcClient.documentReminders.add({ documentId, remindAt }));
  // The offer is shown once the list has loaded and holds no reminder at exactly this moment;
  // while the list is undefined the check gives undefined and nothing is drawn.
  const offer = expiryReminder(document.expiresOn, useToday());

  return (
    <div className="drawer-frame">
      <DetailSection title={texts.reminders}>
        <ReminderList
          reminders={reminders ?? []}
          describe={({ remindAt }) => formatDateTime(remindAt)}
          removeLabel={texts.removeReminder}
          onRemove={({ id }) => save(() => ipcClient.documentReminders.remove({ id }))}
        />
        <ReminderForm onAdd={add} />
        {offer !== null && reminders?.every(({ remindAt }) => remindAt !== offer) && (
          <button
            type="button"
            className="link-button document-reminders__offer"
            onClickCapture={dropRepeatedClick}
            onClick={() => add(offer)}
          >
            {`${texts.remindBeforeExpiry} (${formatDateTime(offer)})`}
          </button>
        )}
      </DetailSection>
    </div>
  );
}

function ReminderForm({ onAdd }: { onAdd(remindAt: number): Promise<true | undefined> }) {
  const [day, setDay] = useState<string | null>(null);
  const [time, setTime] = useState(DEFAULT_REMINDER_TIME);
  // A ref changes at once, while state would wait for the next render and let a second quick
  // submit through.
  const isAdding = useRef(false);

  async function submit(event: FormEvent): Promise<void> {
    event.preventDefault();
    // An emptied time falls back to 09:00, and a day that gives no moment ends the submit.
    const remindAt = dueInstant(day, time || DEFAULT_REMINDER_TIME);
    if (remindAt === null || isAdding.current) return;
    isAdding.current = true;
    // The day is cleared only after a successful add, so a refused one stays in the field to be
    // sent again. The time is kept either way.
    if (await onAdd(remindAt)) setDay(null);
    isAdding.current = false;
  }

  return (
    <form className="document-reminders__form" onSubmit={submit}>
      <Field label={texts.reminderDay} className="document-reminders__day">
        <DateInput kind="reminder" entersAtOnce value={day} min={useToday()} onChange={setDay} />
      </Field>
      <TimeField label={texts.reminderTime} value={time} onChange={setTime} />
      <Button type="submit" variant="secondary" disabled={!day}>
        {texts.addReminder}
      </Button>
    </form>
  );
}
