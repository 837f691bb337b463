import { type ComponentType, Suspense, useEffect, useLayoutEffect, useRef } from 'react';
import { Outlet, useLocation, useNavigate } from 'react-router';
import { loadsEnded } from '../../client/loads-under-way';
import { type GlobalDialog as GlobalDialogName, useUiStore } from '../../client/ui-state';
import { useKeptState } from '../../client/use-kept-state';
import { useLatest } from '../../client/use-latest';
import { TakeOverNotice } from '../../screens/documents/archive/take-over';
import { Skeleton } from '../../ui/skeleton';
import { lazyScreen } from '../lazy-screen';
import { NewTaskDialog } from '../new-task/new-task-dialog';
import { SearchDialog } from '../search/search-dialog';
import { LanRequestPrompt } from '../settings/devices/pairing-dialogs';
import { UpdateResultDialog } from '../updates/update-dialogs';
import { NewWorkspaceDialog } from './new-workspace-dialog';
import { Sidebar } from './sidebar';
import './layout.css';

const DIALOGS: Readonly<Record<GlobalDialogName, ComponentType>> = Object.freeze({
  search: SearchDialog,
  newTask: NewTaskDialog,
  newDocument: lazyScreen('NewDocumentDialog', () => import('../../screens/documents/new-document-dialog')),
  newWorkspace: NewWorkspaceDialog,
});

/** The dialog that a screen, the sidebar or a shortcut has asked for. */
export function GlobalDialog() {
  const name = useUiStore((state) => state.dialog);
  const Dialog = name && DIALOGS[name];
  return Dialog ? (
    <Suspense>
      <Dialog />
    </Suspense>
  ) : null;
}

const TaskDrawer = lazyScreen('TaskDrawer', () => import('../../screens/tasks/task-drawer'));
const DocumentDrawer = lazyScreen('DocumentDrawer', () => import('../../screens/documents/document-drawer'));

/** The open task or document. Each one gets a drawer of its own, which never shows the one before. */
function OpenDrawer() {
  const taskId = useUiStore((state) => state.openTaskId);
  const documentId = useUiStore((state) => state.openDocumentId);
  return (
    <Suspense>
      {taskId && <TaskDrawer key={taskId} taskId={taskId} />}
      {documentId && <DocumentDrawer key={documentId} documentId={documentId} />}
    </Suspense>
  );
}

/** Ctrl or Cmd with N, K, F or the comma, wherever the focus is, unless a dialog has the user's attention. */
function useGlobalShortcuts(): void {
  const navigate = useLatest(useNavigate());
  useEffect(() => {
    const { openDialog } = useUiStore.getState();
    const shortcuts = new Map([
      ['n', () => openDialog('newTask')],
      ['k', () => openDialog('search')],
      ['f', () => openDialog('search')],
      [',', () => void navigate.current('/settings')],
    ]);

    function onKeyDown(event: KeyboardEvent): void {
      if (!(event.ctrlKey || event.metaKey) || document.querySelector('dialog:modal')) return;
      const run = shortcuts.get(event.key.toLowerCase());
      if (!run) return;
      event.preventDefault();
      run();
    }
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [navigate]);
}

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
      <TakeOverNotice />
    </div>
  );
}

const MAX_LOADS_IN_A_ROW = 5;

/** What is loaded may draw a part of the screen that loads the next one. */
async function scrollBack(area: HTMLElement, top: number): Promise<void> {
  for (let loads = 0; loads < MAX_LOADS_IN_A_ROW && area.scrollTop < top; loads += 1) {
    await loadsEnded();
    await new Promise(requestAnimationFrame);
    area.scrollTop = top;
  }
}

function Screen() {
  const { pathname } = useLocation();
  const area = useRef<HTMLElement>(null);

  // The area outlives its screens: each new one is read from its top.
  // biome-ignore lint/correctness/useExhaustiveDependencies: another path is another screen
  useLayoutEffect(() => {
    area.current!.scrollTop = 0;
  }, [pathname]);

  // The password's field took the focus with it. Here the keys scroll, Tab goes on in the screen, and letters do nothing.
  useEffect(() => {
    if (document.activeElement === document.body) area.current!.focus({ preventScroll: true });
  }, []);

  const [position] = useKeptState('scroll', () => ({ top: 0 }));
  useEffect(() => void scrollBack(area.current!, position.top), [position]);

  return (
    <main
      ref={area}
      tabIndex={-1}
      className="app-layout__screen"
      onScroll={({ currentTarget }) => {
        position.top = currentTarget.scrollTop;
      }}
    >
      <Suspense fallback={<Skeleton style={{ height: '20rem' }} />}>
        <Outlet />
      </Suspense>
    </main>
  );
}
