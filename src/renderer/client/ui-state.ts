import type { FileWarnings } from '@qor/office/page-model';
import { create } from 'zustand';
import type { PlacedPage } from './placed-page';

const TOAST_LIFETIME_MS = 6000;
const MAX_TOASTS = 3;

export interface Toast {
  id: number;
  text: string;
  tone: 'info' | 'danger';
  action?: { label: string; run(): void };
  /** Of a file that was saved. Such a toast stays until the user closes it or goes on to the next file or dialog. */
  found?: FileWarnings;
  /** Epoch milliseconds. */
  expiresAt: number;
}

export type GlobalDialog = 'search' | 'newTask' | 'newDocument' | 'newWorkspace';

interface GlobalDialogProps {
  /** For a new task: the day it is due. */
  dueDate?: string;
  /** For a new document. */
  workspaceId?: string;
}

interface PrintJob {
  sheets: readonly PlacedPage[];
  /** Data addresses of the pictures, by the id that the pages name. */
  images: Readonly<Record<string, string>>;
}

/** What only the window knows: its toasts, drawers and dialogs. At most one drawer is open. */
export interface UiState {
  /** Oldest first. */
  toasts: readonly Toast[];
  /** In the order they opened; the last is on top. */
  openModals: readonly HTMLDialogElement[];
  openTaskId: string | null;
  openDocumentId: string | null;
  dialog: GlobalDialog | null;
  dialogProps: GlobalDialogProps;
  printing: PrintJob | null;
  addModal(element: HTMLDialogElement): void;
  removeModal(element: HTMLDialogElement): void;
  openTask(id: string): void;
  openDocument(id: string): void;
  closeTask(): void;
  closeDocument(): void;
  openDialog(name: GlobalDialog, props?: GlobalDialogProps): void;
  closeDialog(): void;
  showToast(fields: Pick<Toast, 'text'> & Partial<Omit<Toast, 'id'>>): void;
  dismissToast(id: number): void;
  /** Closes the toasts that say what saved files lack. */
  dismissFound(): void;
  setPrinting(job: PrintJob | null): void;
  reset(): void;
}

export const useUiStore = create<UiState>((set) => {
  let lastToastId = 0;

  return {
    toasts: [],
    openModals: [],
    openTaskId: null,
    openDocumentId: null,
    dialog: null,
    dialogProps: {},
    printing: null,

    addModal: (element) => set(({ openModals }) => ({ openModals: [...openModals, element] })),
    removeModal: (element) =>
      set(({ openModals }) => ({ openModals: openModals.filter((modal) => modal !== element) })),

    openTask: (id) => set({ openTaskId: id, openDocumentId: null, dialog: null }),
    openDocument: (id) => set({ openDocumentId: id, openTaskId: null, dialog: null }),
    closeTask: () => set({ openTaskId: null }),
    closeDocument: () => set({ openDocumentId: null }),

    openDialog: (name, props = {}) => set({ dialog: name, dialogProps: props }),
    closeDialog: () => set({ dialog: null, dialogProps: {} }),

    showToast(fields) {
      lastToastId += 1;
      const toast: Toast = {
        id: lastToastId,
        tone: 'info',
        expiresAt: Date.now() + TOAST_LIFETIME_MS,
        ...fields,
      };
      set(({ toasts }) => {
        // What is said again isn't there twice, unless each can be undone by itself.
        const others = toasts.filter(({ text, found, action }) =>
          found ? !('found' in fields) : action || text !== toast.text,
        );
        const passing = others.filter(({ found }) => !found).slice(1 - MAX_TOASTS);
        return { toasts: [...others.filter((other) => other.found || passing.includes(other)), toast] };
      });
    },
    dismissToast: (id) => set(({ toasts }) => ({ toasts: toasts.filter((toast) => toast.id !== id) })),
    dismissFound: () => set(({ toasts }) => ({ toasts: toasts.filter(({ found }) => !found) })),

    setPrinting: (printing) => set({ printing }),

    // Dialogs that belong to a screen stay: each takes itself out when its screen goes.
    // So does a print job: one that waits for its save dialog would else save a picture of the lock screen.
    reset: () => set({ openTaskId: null, openDocumentId: null, dialog: null, toasts: [] }),
  };
});
