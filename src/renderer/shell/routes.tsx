/*
 * Maps addresses to screens. AppLayout has no path of its own and wraps the screens, and the
 * workspace routes sit one level deeper, under w/:workspaceId. The two dashboard screens are
 * imported directly and the other pages through dynamic imports, so their code can stay out of the
 * first load. The route tables are built once when the module loads, and AppRoutes picks the
 * elements for the current address from them.
 */
import { lazy } from 'react';
import { Navigate, type RouteObject, useRoutes } from 'react-router';
import { OverviewPage, WorkspaceDashboardTab } from '../screens/dashboard/dashboard-page';
import { AppLayout } from './layout/app-layout';
import { lazyScreen } from './lazy-screen';

// The overview is what a start shows, so it comes with the window itself.
const FocusPage = lazyScreen('FocusPage', () => import('../screens/focus/focus-page'));
const DocumentsPage = lazyScreen('DocumentsPage', () => import('../screens/documents/documents-page'));
const ReportsPage = lazyScreen('ReportsPage', () => import('../screens/reports/reports-page'));
const ActivityPage = lazyScreen('ActivityPage', () => import('../screens/activity/activity-page'));
const AccountPage = lazyScreen('AccountPage', () => import('./account/account-page'));
const SettingsPage = lazyScreen('SettingsPage', () => import('./settings/settings-page'));

const WorkspaceRoute = lazyScreen('WorkspaceRoute', () => import('../screens/workspace/workspace-frame'));
const WorkspaceTaskList = lazyScreen(
  'WorkspaceTaskList',
  () => import('../screens/workspace/task-list-page'),
);
const WorkspaceBoard = lazyScreen('WorkspaceBoard', () => import('../screens/workspace/board-page'));
/**
 * Shares its module with DocumentsPage, so loading either one brings in the code of both.
 */
const WorkspaceDocumentsTab = lazyScreen(
  'WorkspaceDocumentsTab',
  () => import('../screens/documents/documents-page'),
);
const WorkspaceSettingsPage = lazyScreen(
  'WorkspaceSettingsPage',
  () => import('../screens/workspace/workspace-settings-page'),
);

const WorkspaceTemplatesTab = lazyScreen(
  'WorkspaceTemplatesTab',
  () => import('../screens/templates/template-library-page'),
);
// Most days nobody designs a template: the designer isn't loaded ahead like the other screens.
const TemplateDesignPage = lazy(async () => ({
  default: (await import('../designers/template/template-design-page')).TemplateDesignPage,
}));
const NewDocumentPage = lazyScreen('NewDocumentPage', () => import('../screens/templates/new-document-page'));
const BatchGeneratePage = lazyScreen('BatchGeneratePage', () => import('../screens/templates/batch-page'));

/**
 * Paths are relative to w/:workspaceId, so 'templates/:templateId/batch' answers to
 * w/7/templates/3/batch. The template routes are siblings: the designer isn't rendered around new
 * or batch. The table must stand before ROUTES, which reads it while the module loads.
 */
const WORKSPACE_ROUTES: RouteObject[] = [
  { index: true, element: <WorkspaceDashboardTab /> },
  { path: 'list', element: <WorkspaceTaskList /> },
  { path: 'board', element: <WorkspaceBoard /> },
  { path: 'documents', element: <WorkspaceDocumentsTab /> },
  { path: 'templates', element: <WorkspaceTemplatesTab /> },
  { path: 'templates/:templateId', element: <TemplateDesignPage /> },
  { path: 'templates/:templateId/new', element: <NewDocumentPage /> },
  { path: 'templates/:templateId/batch', element: <BatchGeneratePage /> },
  { path: 'settings', element: <WorkspaceSettingsPage /> },
];

/**
 * React Router ranks matches by how specific they are, so '*' gets what no other path takes, such
 * as w/7/unknown. The redirect replaces the history entry, so going back doesn't land on the
 * unknown address again.
 */
const ROUTES: RouteObject[] = [
  {
    element: <AppLayout />,
    children: [
      { index: true, element: <OverviewPage /> },
      { path: 'focus', element: <FocusPage /> },
      { path: 'documents', element: <DocumentsPage /> },
      { path: 'reports', element: <ReportsPage /> },
      { path: 'activity', element: <ActivityPage /> },
      { path: 'account', element: <AccountPage /> },
      { path: 'settings', element: <SettingsPage /> },
      { path: 'w/:workspaceId', element: <WorkspaceRoute />, children: WORKSPACE_ROUTES },
    ],
  },
  { path: '*', element: <Navigate to="/" replace /> },
];

/**
 * useRoutes reads the location from context, so this must be rendered inside a router.
 */
export function AppRoutes() {
  return useRoutes(ROUTES);
}
