import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import { createHashRouter, useRouteError } from 'react-router';
import { RouterProvider } from 'react-router/dom';
// Before all other sheets, which refine it.
import './ui/base.css';
import { useAppState } from './client/app-state';
import { loadsEnded } from './client/loads-under-way';
import { AppRoot } from './shell/app-root';
import { CrashBoundary } from './shell/crash-boundary';
import { dropStrayClicks } from './shell/drop-stray-clicks';
import { hideBrowser, refuseDroppedFiles } from './shell/hide-browser';
import { keepFocusInLists } from './shell/keep-focus-in-lists';
import { keepTypedText } from './shell/keep-typed-text';
import { loadScreens } from './shell/lazy-screen';

/** Hands a failure on: the boundary around the router shows it. */
function Rethrow(): never {
  throw useRouteError();
}

/**
 * The main process serves one page only: the place within the program stands behind its "#", so that a reload comes
 * back to it.
 */
const appRouter = createHashRouter([{ path: '*', element: <AppRoot />, errorElement: <Rethrow /> }]);

hideBrowser();
refuseDroppedFiles();
dropStrayClicks();
keepTypedText();
keepFocusInLists();
createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <CrashBoundary>
      <RouterProvider router={appRouter} />
    </CrashBoundary>
  </StrictMode>,
);

// While the window waits for its first answers it only seems idle: the other screens would hold up the first.
const stopWaiting = useAppState.subscribe(() => {
  stopWaiting();
  requestIdleCallback(() => void loadsEnded().then(loadScreens));
});
