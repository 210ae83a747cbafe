import { inject } from '@angular/core';
import { type PartialMatchRouteSnapshot, Router, type Routes, type UrlTree } from '@angular/router';

/** Replace it in a screen's line by the import of the screen. */
const coming = () => import('./coming-screen').then((module) => module.ComingScreenComponent);

/** Pages for developers. A released build does not contain them. */
const workshop: Routes =
  typeof ngDevMode === 'undefined' || ngDevMode
    ? [
        {
          path: 'kit',
          title: 'Kit',
          loadComponent: () =>
            import('../kit/gallery/gallery').then((module) => module.GalleryComponent),
        },
      ]
    : [];

/** Every address of the screens. The first match wins, so the order matters. */
export const routes: Routes = [
  { path: '', pathMatch: 'full', redirectTo: 'home' },
  { path: 'getting-started', title: 'Getting Started', loadComponent: coming },
  { path: 'home', title: 'Home', loadComponent: coming },
  { path: 'dashboard', pathMatch: 'full', redirectTo: 'dashboards' },
  { path: 'dashboards', title: 'Dashboards', loadComponent: coming },
  { path: 'dashboards/:id/edit', title: 'Edit Dashboard', loadComponent: coming },
  { path: 'dashboards/:id', title: 'Dashboard', loadComponent: coming },
  { path: 'inbox', title: 'Inbox', loadComponent: coming },
  { path: 'assistant', title: 'Assistant', loadComponent: coming },
  { path: 'skills', title: 'Skills', loadComponent: coming },
  { path: 'projects', title: 'Projects', loadComponent: coming },
  { path: 'projects/:id', title: 'Project', loadComponent: coming },
  { path: 'projects/:projectId/workspace/:id', title: 'Project Workspace', loadComponent: coming },
  { path: 'tasks', title: 'Tasks', loadComponent: coming },
  { path: 'tasks/:id', title: 'Task Details', loadComponent: coming },
  { path: 'tasks/:id/workspace', title: 'Task Workspace', loadComponent: coming },
  { path: 'tasks/:id/history', title: 'Execution History', loadComponent: coming },
  { path: 'apps/new', title: 'Create App', loadComponent: coming },
  { path: 'apps/forms', pathMatch: 'full', redirectTo: 'apps' },
  { path: 'apps/templates/new', title: 'Create App Template', loadComponent: coming },
  { path: 'apps/templates/:id/edit', title: 'Edit App Template', loadComponent: coming },
  { path: 'apps/templates', title: 'App Templates', loadComponent: coming },
  { path: 'apps/:id/edit', title: 'Edit App', loadComponent: coming },
  { path: 'apps/categories', title: 'App Categories', loadComponent: coming },
  { path: 'apps', title: 'Apps', loadComponent: coming },
  { path: 'workflows/new', title: 'Create Workflow', loadComponent: coming },
  {
    path: 'workflows/notification-channels',
    title: 'Workflow Notification Channels',
    loadComponent: coming,
  },
  { path: 'workflows/:id/edit', title: 'Edit Workflow', loadComponent: coming },
  { path: 'workflows', title: 'Workflows', loadComponent: coming },
  { path: 'knowledge', title: 'Knowledge', loadComponent: coming },
  { path: 'computer-controller', pathMatch: 'full', redirectTo: 'workflows' },
  { path: 'agents', title: 'Agents', loadComponent: coming },
  { path: 'providers', pathMatch: 'full', redirectTo: 'agents' },
  { path: 'integrations/categories', title: 'Connector Categories', loadComponent: coming },
  { path: 'support', title: 'Support', loadComponent: coming },
  { path: 'data-sources', redirectTo: toDatabaseConnectors },
  { path: 'catalogs', pathMatch: 'full', redirectTo: 'apps/templates' },
  { path: 'integrations', title: 'Connectors', loadComponent: coming },
  { path: 'scheduler', pathMatch: 'full', redirectTo: 'tasks' },
  { path: 'webhooks', pathMatch: 'full', redirectTo: 'tasks' },
  { path: 'logs', title: 'Logs', loadComponent: coming },
  { path: 'account', title: 'Account', loadComponent: coming },
  { path: 'settings', title: 'Settings', loadComponent: coming },
  { path: 'analytics', title: 'Analytics', loadComponent: coming },
  { path: 'marketplace', title: 'Marketplace', loadComponent: coming },
  ...workshop,
  { path: '**', redirectTo: 'home' },
];

/** Database connections live among the connectors. A repeated or empty key is dropped. */
function toDatabaseConnectors({ queryParams }: PartialMatchRouteSnapshot): UrlTree {
  const kept = ['connection', 'returnTo', 'new'].filter(
    (key) => typeof queryParams[key] === 'string' && queryParams[key] !== '',
  );
  return inject(Router).createUrlTree(['/integrations'], {
    queryParams: {
      kind: 'database',
      ...Object.fromEntries(kept.map((key) => [key, queryParams[key]])),
    },
  });
}
