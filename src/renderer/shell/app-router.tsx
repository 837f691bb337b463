import { createHashRouter, useRouteError } from 'react-router';
import { AppRoot } from './app-root';

/** Hands a failure on: the boundary around the router shows it. */
function Rethrow(): never {
  throw useRouteError();
}

/**
 * The main process serves one page only: the place within the program stands behind its "#", so that a reload comes
 * back to it.
 */
export const appRouter = createHashRouter([{ path: '*', element: <AppRoot />, errorElement: <Rethrow /> }]);
