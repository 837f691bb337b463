/*
 * Draws the dialog whose name the UI store holds in its dialog field, or nothing when no name is
 * set.
 */
import { type ComponentType, Suspense } from 'react';
import { type GlobalDialog as GlobalDialogName, useUiStore } from '../../client/ui-state';
import { lazyScreen } from '../lazy-screen';
import { NewTaskDialog } from '../new-task/new-task-dialog';
import { SearchDialog } from '../search/search-dialog';
import { NewWorkspaceDialog } from './new-workspace-dialog';

/**
 * Built once, outside the component: lazyScreen registers a loader at each call, and a new lazy
 * component per render would lose the dialog's state. The Record type demands an entry for each
 * name.
 */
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
