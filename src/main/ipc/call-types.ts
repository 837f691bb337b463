import type { IpcAnswers } from '../../shared/ipc-answers';
import type { IpcNamespace } from '../../shared/ipc-channels';
import type { IpcContract, ValidPayload } from '../../shared/ipc-contract';

/** A call without an answer may return whatever its service returns. */
type Result<Answer> = [Answer] extends [undefined] ? unknown : Answer | Promise<Answer>;

/** What serves the calls of one namespace: a function per method. */
export type CallsOf<N extends IpcNamespace> = {
  readonly [M in keyof IpcAnswers[N] & keyof IpcContract[N]]: (
    payload: ValidPayload<N, M>,
  ) => Result<IpcAnswers[N][M]>;
};

export type IpcHandlers = { readonly [N in IpcNamespace]: CallsOf<N> };
