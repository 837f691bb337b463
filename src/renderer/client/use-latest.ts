import { type RefObject, useLayoutEffect, useRef } from 'react';

/** Holds the value of the latest drawing, for code that runs later: timers, listeners, clean-ups. */
export function useLatest<Value>(value: Value): RefObject<Value> {
  const latest = useRef(value);
  useLayoutEffect(() => {
    latest.current = value;
  });
  return latest;
}
