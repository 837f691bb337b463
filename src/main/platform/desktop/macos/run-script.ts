import { DomainError, ErrorCode } from '@qor/core/errors';
import { runProgram } from '../run-program';

/** The error number of a dialog that the user closed. */
const CLOSED = /\(-128\)/;

/**
 * Runs the body of a function over `app`, which shows the system's dialogs, and `data`. The data is an argument of
 * its own and never part of the script. Answers null for a closed dialog.
 */
export async function runScript(body: string, data: object): Promise<unknown> {
  const script = `function run([json]) {
    const data = JSON.parse(json);
    const app = Application.currentApplication();
    app.includeStandardAdditions = true;
    app.activate();
    ${body}
  }`;
  const end = await runProgram('osascript', ['-l', 'JavaScript', '-e', script, JSON.stringify(data)]);
  if (end?.code === 0) return JSON.parse(end.output || 'null');
  if (end && CLOSED.test(end.errors)) return null;
  throw new DomainError(ErrorCode.INVALID_STATE, `No dialog can be shown: ${end?.errors.trim()}`);
}
