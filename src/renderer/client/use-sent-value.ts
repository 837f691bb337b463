import { useState } from 'react';
import { loadsEnded } from './loads-under-way';

interface Sent<Value> {
  value: Value;
  answer: Promise<unknown>;
  isAnswered: boolean;
  /** The saved value that it stands in for. */
  insteadOf: Value;
}

/**
 * Keeps what a field has sent on screen until the record that holds it has come: without it the old value would flash
 * up in between. `answer` is what sending gave: a promise of nothing when the value was refused, as useAction does.
 */
export function useSentValue<Value>(saved: Value) {
  const [sent, setSent] = useState<Sent<Value> | null>(null);

  let current = sent;
  if (sent && sent.insteadOf !== saved) {
    // A record that came before the answer was read before the change.
    current = sent.isAnswered ? null : { ...sent, insteadOf: saved };
    setSent(current);
  }

  async function keep(value: Value, answer: unknown): Promise<void> {
    if (!(answer instanceof Promise)) return;
    setSent({ value, answer, isAnswered: false, insteadOf: saved });
    const isRefused = (await answer) === undefined;
    setSent((now) => {
      if (now?.answer !== answer) return now;
      return isRefused ? null : { ...now, isAnswered: true };
    });
    // What was stored may be the old value, and then no new one ever comes.
    await loadsEnded();
    setSent((now) => (now?.answer === answer ? null : now));
  }

  return [current ? current.value : saved, keep] as const;
}
