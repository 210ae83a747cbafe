import type { IconName } from '../icon/icons';

export interface NavItem {
  readonly path: string;
  readonly label: string;
  readonly icon: IconName;
  /** Heads the group that begins at this entry. */
  readonly section?: string;
}

export const PRIMARY_NAV_ITEMS: readonly NavItem[] = [
  { path: '/home', label: 'Home', icon: 'home', section: 'Workspace' },
  { path: '/assistant', label: 'Assistant', icon: 'message' },
  { path: '/projects', label: 'Projects', icon: 'layers' },
  { path: '/tasks', label: 'Tasks', icon: 'tasks' },
  { path: '/dashboards', label: 'Dashboards', icon: 'dashboard' },
  { path: '/workflows', label: 'Workflows', icon: 'workflow', section: 'Building Blocks' },
  { path: '/apps', label: 'Apps', icon: 'apps' },
  { path: '/integrations', label: 'Connectors', icon: 'link' },
  { path: '/knowledge', label: 'Knowledge', icon: 'book-open' },
  { path: '/skills', label: 'Skills', icon: 'sparkles' },
  { path: '/apps/templates', label: 'Templates', icon: 'file' },
];

/** Reached from the sidebar's foot. */
export const SECONDARY_NAV_ITEMS: readonly NavItem[] = [
  { path: '/agents', label: 'Agents', icon: 'robot' },
];

/** The bare path of a router URL: "/tasks/?view=mine" gives "/tasks". */
export function normalizeNavPath(url: string | null | undefined): string {
  const path = `/${(url ?? '').replace(/[?#].*$/s, '')}`.replace(/^\/\//, '/');
  return path.replace(/\/+$/, '') || '/';
}

/** Whether the URL shows a task's or project's workspace, which fills the whole content area. */
export function isWorkspaceRoute(url: string): boolean {
  return normalizeNavPath(url).split('/').includes('workspace');
}

/** Whether the entry leads to the URL's page or to one above it. */
export function isNavItemActive(itemPath: string, url: string): boolean {
  const item = normalizeNavPath(itemPath);
  const path = normalizeNavPath(url);
  // The templates lie below the apps but have an entry of their own.
  if (item === '/apps' && path.startsWith('/apps/templates')) return false;
  return path === item || path.startsWith(`${item}/`);
}
