import type { ReactNode } from 'react';
import { MemoryRouter, Route, Routes } from 'react-router';
import { render } from 'vitest-browser-react';
import '../ui/base.css';
import { WorkspaceRoute } from '../screens/workspace/workspace-frame';
import { ToastLayer } from '../ui/toast-layer';

/** Opens a workspace at one of its tabs; every other place of the program is empty. */
export function openWorkspace(tab: ReactNode, workspaceId = 'office') {
  return render(
    <MemoryRouter initialEntries={[`/w/${workspaceId}/tab`]}>
      <Routes>
        <Route path="w/:workspaceId" element={<WorkspaceRoute />}>
          <Route path="tab" element={tab} />
        </Route>
        <Route path="*" element={null} />
      </Routes>
      <ToastLayer />
    </MemoryRouter>,
  );
}
