import { useCallback, useRef, useState } from 'react';
import { type RunAction, useAction } from './use-action';

/** Runs actions as `useAction` does, one at a time: one that is asked for meanwhile is dropped. */
export function useBusy(): [isBusy: boolean, whileBusy: RunAction] {
  const run = useAction();
  const [isBusy, setIsBusy] = useState(false);
  // A second click may come before the button is drawn disabled.
  const isRunning = useRef(false);
  const whileBusy: RunAction = useCallback(
    async (action) => {
      if (isRunning.current) return undefined;
      isRunning.current = true;
      setIsBusy(true);
      const result = await run(action);
      isRunning.current = false;
      setIsBusy(false);
      return result;
    },
    [run],
  );
  return [isBusy, whileBusy];
}
