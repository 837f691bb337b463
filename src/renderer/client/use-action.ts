import { useCallback } from 'react';
import { messageOf } from './app-error';
import { useUiStore } from './ui-state';

/** Gives the action's result, or nothing after a failure, which the user reads in a toast. */
export type RunAction = <Result>(action: () => Promise<Result>) => Promise<Result | undefined>;

const run: RunAction = async (action) => {
  try {
    return await action();
  } catch (error) {
    useUiStore.getState().showToast({ text: messageOf(error), tone: 'danger' });
    return undefined;
  }
};

export function useAction(): RunAction {
  return run;
}

/** Runs a change that answers nothing: true when it was made, nothing after a failure, which the user reads. */
type Save = (change: () => Promise<unknown>) => Promise<true | undefined>;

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
