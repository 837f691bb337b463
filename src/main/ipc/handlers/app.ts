/*
 * Answers the calls about the program itself: its info and startup status, the contact links and
 * the updates. The app and update calls use no service of the session, while the about calls need
 * its developer service.
 */
import type { CallsOf } from '../call-types';
import type { HandlerParts } from '../handler-parts';
import { serviceOf } from '../services';

export function appHandlers({ appInfo, startup }: HandlerParts): CallsOf<'app'> {
  return { info: () => appInfo, startup: () => startup.status() };
}

/** The window names only the kind of contact; the address is built here. */
export function aboutHandlers({ session, shell }: HandlerParts): CallsOf<'about'> {
  return {
    get: () => serviceOf(session, 'developer').about(),
    open: ({ kind }) => shell.openAddress(serviceOf(session, 'developer').linkFor(kind)),
  };
}

export function updateHandlers({ updater }: HandlerParts): CallsOf<'update'> {
  return {
    state: () => updater.state(),
    // A check that comes through this call counts as manual; the window has no say in the flag.
    check: () => updater.check({ isManual: true }),
    download: () => updater.download(),
    install: () => updater.install(),
    later: () => updater.later(),
    dismiss: () => updater.dismiss(),
    setAutomatic: (choice) => updater.setAutomatic(choice),
  };
}
