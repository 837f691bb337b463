import { Suspense } from 'react';
import { Outlet } from 'react-router';
import './app-layout.css';
import { Skeleton } from '../../ui/skeleton';
import { GlobalDialog } from './global-dialog';
import { OpenDrawer } from './open-drawer';

/** Every screen behind the gate, with what any of them can open over it. */
export function AppLayout() {
  return (
    <div className="app-layout">
      <main className="app-layout__screen">
        <Suspense fallback={<Skeleton style={{ height: '20rem' }} />}>
          <Outlet />
        </Suspense>
      </main>
      <OpenDrawer />
      <GlobalDialog />
    </div>
  );
}
