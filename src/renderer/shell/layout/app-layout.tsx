import { Suspense, useLayoutEffect, useRef } from 'react';
import { Outlet, useLocation } from 'react-router';
import './app-layout.css';
import { Skeleton } from '../../ui/skeleton';
import { LanRequestPrompt } from '../settings/devices/pairing-dialogs';
import { UpdateResultDialog } from '../updates/update-result-dialog';
import { GlobalDialog } from './global-dialog';
import { OpenDrawer } from './open-drawer';
import { Sidebar } from './sidebar';
import { useGlobalShortcuts } from './use-global-shortcuts';

/** Every screen behind the gate, with what any of them can open over it. */
export function AppLayout() {
  useGlobalShortcuts();
  return (
    <div className="app-layout">
      <Sidebar />
      <Screen />
      <UpdateResultDialog />
      <OpenDrawer />
      <GlobalDialog />
      <LanRequestPrompt />
    </div>
  );
}

function Screen() {
  const { pathname } = useLocation();
  const area = useRef<HTMLElement>(null);

  // The area outlives its screens: each new one is read from its top.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another path is another screen
  useLayoutEffect(() => {
    area.current!.scrollTop = 0;
  }, [pathname]);

  return (
    <main ref={area} className="app-layout__screen">
      <Suspense fallback={<Skeleton style={{ height: '20rem' }} />}>
        <Outlet />
      </Suspense>
    </main>
  );
}
