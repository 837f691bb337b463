import { createContext, Script } from 'node:vm';
import { DomainError, ErrorCode } from '@qor/core/errors';

/** Three times what the slowest of all the papers takes that we try the engine on. */
const MAX_MS = 15_000;

const place = createContext({ work: undefined });
const call = new Script('work()');

/**
 * The same function of the office engine, given up after some seconds: a file of a few letters can ask for days of
 * work, and the whole program waits for it. Only `vm` ends code that never lets go, a regular expression included. Not
 * even `finally` runs in what it ends, so this is for functions that change nothing outside themselves.
 */
export function limited<Given extends unknown[], Answer>(work: (...given: Given) => Answer, maxMs = MAX_MS) {
  return (...given: Given): Answer => {
    place.work = () => work(...given);
    try {
      return call.runInContext(place, { timeout: maxMs });
    } catch (error) {
      if ((error as NodeJS.ErrnoException | undefined)?.code !== 'ERR_SCRIPT_EXECUTION_TIMEOUT') throw error;
      throw new DomainError(ErrorCode.TEMPLATE_TOO_SLOW, 'The document takes too long to read');
    } finally {
      place.work = undefined;
    }
  };
}

/** A module of the office engine, with every function in it limited. */
export function limitedModule<Module extends object>(module: Module): Module {
  const entries = Object.entries(module).map(([name, value]) => {
    if (typeof value === 'function') return [name, limited(value)];
    return [name, typeof value === 'object' ? limitedModule(value) : value];
  });
  return Object.fromEntries(entries);
}
