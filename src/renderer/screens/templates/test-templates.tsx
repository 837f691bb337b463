/*
 * Gives browser tests of the template screens a small app to run in: a workspace with one document
 * type, a fake bridge and a router held in memory. openTemplates puts it together and renders
 * last, because the screens need the vault state and the bridge as soon as they are drawn. The
 * current address is printed into the page, where a test can read it after a navigation.
 * lockAndUnlock takes the screens away and brings them back through the shared app state.
 */
import { DEFAULT_PROFILE } from '@qor/core/account';
import { newField, type TemplateField } from '@qor/core/template-fields';
import { createMemoryRouter, Route, RouterProvider, Routes, useLocation } from 'react-router';
import { expect } from 'vitest';
import { page } from 'vitest/browser';
import { render, renderHook } from 'vitest-browser-react';
import type { TemplateDetails } from '../../../shared/records/templates';
import '../../ui/base.css';
import { useAppState } from '../../client/app-state';
import { type FakeAnswers, installFakeBridge } from '../../testing/fake-bridge';
import { openVault } from '../../testing/open-vault';
import { workspaceDetails } from '../../testing/task-details';
import { ToastLayer } from '../../ui/toast-layer';
import { WorkspaceRoute } from '../workspace/workspace-frame';
import { BatchGeneratePage } from './batch-page';
import { NewDocumentPage } from './new-document-page';
import { WorkspaceTemplatesTab } from './template-library-page';

/**
 * Without `exact` a name would also match longer names that contain it.
 */
export const button = (name: string) => page.getByRole('button', { name, exact: true });
export const textbox = (name: string) => page.getByRole('textbox', { name, exact: true });
export const address = () => page.getByTestId('address');

/** Its id is its cell. */
export const field = (cell: string, label: string, settings: Partial<TemplateField> = {}) =>
  newField({ id: cell, sheet: 'Chi', cell, label, ...settings });

/** A workbook with the sheets that its fields name. */
export function templateOf(fields: TemplateField[], changes: Partial<TemplateDetails> = {}): TemplateDetails {
  // Each sheet is kept once, in the order in which fields first name it: fields on A, B and A give
  // the sheets A, B. `changes` is spread last below, so a test can replace even this derived list.
  const names = [...new Set(fields.map(({ sheet }) => sheet))];
  return {
    ...{ id: 'form', workspaceId: 'office', name: 'Phiếu', typeId: null, typeName: null, typeColor: null },
    ...{
      sourceKind: 'excel',
      format: 'xlsx',
      workbookFileId: 'file',
      fileName: 'Phiếu.xlsx',
      hasOriginal: false,
    },
    ...{ isActive: true, isReady: true, version: 1, createdAt: 0, updatedAt: 0, documentCount: 0 },
    fields,
    warnings: [],
    problems: {},
    sheetSettings: {},
    sheets: names.map((name) => ({ name, forms: [name], isUsed: true, title: '', typeId: null })),
    profile: { ...DEFAULT_PROFILE, displayName: 'Lê Thu Hà' },
    ...changes,
  };
}

/**
 * Uses the router's location and so has to be drawn inside the RouterProvider. The hash is left
 * out of the text.
 */
function Address() {
  const { pathname, search } = useLocation();
  return <p data-testid="address">{pathname + search}</p>;
}

function Screens() {
  // A locked vault unmounts the routes and the address together, so component state is lost and
  // only what is kept elsewhere survives the lock.
  if (useAppState(({ vault }) => vault?.state === 'locked')) return null;
  return (
    <>
      <Routes>
        <Route path="w/:workspaceId" element={<WorkspaceRoute />}>
          <Route path="templates" element={<WorkspaceTemplatesTab />} />
          <Route path="templates/:templateId/new" element={<NewDocumentPage />} />
          <Route path="templates/:templateId/batch" element={<BatchGeneratePage />} />
        </Route>
        <Route path="*" element={null} />
      </Routes>
      <Address />
      <ToastLayer />
    </>
  );
}

/**
 * Runs `meanwhile` while the vault is locked and resolves once the screens are back.
 */
export async function lockAndUnlock(meanwhile?: () => void): Promise<void> {
  useAppState.setState({ vault: { state: 'locked', hasPassword: true, recoveryKeyConfirmed: true } });
  // The missing address proves that the screens are unmounted. Without this wait `meanwhile` could
  // run while they are still there.
  await expect.element(address()).not.toBeInTheDocument();
  meanwhile?.();
  // The guard against leaving takes its place two rounds of effects after the screen is back.
  const { act } = await renderHook(() => {});
  // Waits for the effects that follow the unlocking, so a test doesn't go on before the guard is
  // in place.
  await act(async () => openVault());
}

/** Opens the screen at a path below the workspace's templates. */
export async function openTemplates(path: string, answers: FakeAnswers) {
  // The size is set before rendering, so the layout doesn't depend on what an earlier test left
  // behind.
  await page.viewport(1280, 800);
  openVault();
  const documentTypes = [{ id: 'type', name: 'Tờ trình', color: 'blue' as const }];
  // The answers are merged by their top-level names only: a test that passes its own `workspaces`
  // replaces the whole entry, `details` included.
  const bridge = installFakeBridge({
    workspaces: { details: () => workspaceDetails({ id: 'office', documentTypes }) },
    ...answers,
  });
  // The path is appended as it stands: "/form/new" opens the form of the template "form", and
  // "?kind=report" opens the library at its report templates.
  const initialEntries = [`/w/office/templates${path}`];
  const router = createMemoryRouter([{ path: '*', element: <Screens /> }], { initialEntries });
  await render(<RouterProvider router={router} />);
  // `goTo` navigates as the app would, without a link to click, and can carry a navigation state.
  return { ...bridge, goTo: router.navigate };
}

/** Whether the browser would ask before it closes the window. */
export function asksBeforeClosing(): boolean {
  // dispatchEvent returns false once a listener has called preventDefault, hence the negation. An
  // event that isn't cancelable would ignore that call, and the answer would be false even with a
  // guard in place.
  return !window.dispatchEvent(new Event('beforeunload', { cancelable: true }));
}
