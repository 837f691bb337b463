import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import './ui/base.css';
import { RouterProvider } from 'react-router/dom';
import { appRouter } from './shell/app-router';
import { CrashBoundary } from './shell/crash-boundary';
import { dropStrayClicks } from './shell/drop-stray-clicks';
import { hideBrowser } from './shell/hide-browser';
import { keepTypedText } from './shell/keep-typed-text';
import { loadScreens } from './shell/lazy-screen';
import { refuseDroppedFiles } from './shell/refuse-dropped-files';

hideBrowser();
refuseDroppedFiles();
dropStrayClicks();
keepTypedText();
createRoot(document.getElementById('root')!).render(
  <StrictMode>
    <CrashBoundary>
      <RouterProvider router={appRouter} />
    </CrashBoundary>
  </StrictMode>,
);

void loadScreens();
