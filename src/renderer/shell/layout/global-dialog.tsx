import { type ComponentType, Suspense } from 'react';
import { type GlobalDialog as GlobalDialogName, useUiStore } from '../../client/ui-state';
import { lazyScreen } from '../lazy-screen';

const DIALOGS: Readonly<Partial<Record<GlobalDialogName, ComponentType>>> = Object.freeze({
  newDocument: lazyScreen('NewDocumentDialog', () => import('../../screens/documents/new-document-dialog')),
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
