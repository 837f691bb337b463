import { createHashRouter } from 'react-router';
import { AppRoot } from './app-root';

/**
 * The main process serves one page only: the place within the program stands behind its "#", so that a reload comes
 * back to it.
 */
export const appRouter = createHashRouter([{ path: '*', element: <AppRoot /> }]);
