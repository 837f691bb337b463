import { Outlet } from 'react-router';

export function WorkspaceRoute() {
  return <Outlet />;
}
