import { useCallback } from 'react';
import { useAction } from './use-action';

/** Runs a change that answers nothing: true when it was made, nothing after a failure, which the user reads. */
export type Save = (change: () => Promise<unknown>) => Promise<true | undefined>;

export function useSave(): Save {
  const run = useAction();
  return useCallback(
    (change) =>
      run(async () => {
        await change();
        return true as const;
      }),
    [run],
  );
}
