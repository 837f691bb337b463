import { useState } from 'react';

interface Sent<Value> {
  value: Value;
  insteadOf: Value;
}

/**
 * Keeps what a field has sent on screen until the record that holds it has come: without it the old value would flash
 * up in between. `answer` is what sending gave: a promise of nothing when the value was refused, as useAction does.
 */
export function useSentValue<Value>(saved: Value) {
  const [sent, setSent] = useState<Sent<Value> | null>(null);
  const isOnTheWay = sent !== null && sent.insteadOf === saved;
  if (sent && !isOnTheWay) setSent(null);

  function keep(value: Value, answer: unknown): void {
    if (!(answer instanceof Promise)) return;
    const next = { value, insteadOf: saved };
    setSent(next);
    void answer.then((result) => {
      if (result === undefined) setSent((now) => (now === next ? null : now));
    });
  }

  return [isOnTheWay ? sent.value : saved, keep] as const;
}
