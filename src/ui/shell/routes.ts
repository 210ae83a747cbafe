/*
 * Maps addresses to screens for Angular's router and loads the code of a screen on demand. The
 * router tries the entries from top to bottom: those with redirectTo send it on, the others import
 * a component, and canDeactivate names a guard that is asked before the user leaves. The developer
 * pages are spread in just above the catch-all, which has to stay last because it takes whatever
 * is left and goes home. The sidebar's prefetchScreen compares links with the path texts of this
 * same list, so an address changed here must be changed in the links as well.
 */
import { inject } from '@angular/core';
import { type PartialMatchRouteSnapshot, Router, type Routes, type UrlTree } from '@angular/router';

import { askBeforeCommandsEnd } from '../services/running-commands';
import { askBeforeLoss } from '../services/unsaved-edits';

/** Pages for developers. A released build does not contain them. */
const workshop: Routes =
  typeof ngDevMode === 'undefined' || ngDevMode
    ? [
        {
          path: 'kit',
          title: 'Kit',
          // The gallery is a named export, so it has to be picked from the module. Entries without
          // then rely on the router, which takes the default export of the imported file.
          loadComponent: () =>
            import('../kit/gallery/gallery').then((module) => module.GalleryComponent),
        },
        {
          path: 'kit/assistant',
          title: 'Parts of the assistant',
          loadComponent: () => import('../screens/assistant/parts/workshop/parts-workshop'),
        },
      ]
    : [];

/**
 * Every address of the screens. The first match wins, so the order matters. A screen that is still
 * to be built has its file already: whoever builds it fills that and leaves this list alone.
 */
export const routes: Routes = [
  { path: '', pathMatch: 'full', redirectTo: 'home' },
  {
    path: 'getting-started',
    title: 'Getting Started',
    loadComponent: () => import('../screens/getting-started/getting-started'),
  },
  { path: 'home', title: 'Home', loadComponent: () => import('../screens/home/home') },
  { path: 'dashboard', pathMatch: 'full', redirectTo: 'dashboards' },
  {
    path: 'dashboards',
    title: 'Dashboards',
    // An entry without children must use up the whole address. So /dashboards/7 doesn't stop here
    // although it begins with dashboards; the router goes on to dashboards/:id with the id "7".
    loadComponent: () => import('../screens/dashboards/dashboards'),
  },
  {
    path: 'dashboards/:id/edit',
    title: 'Edit Dashboard',
    canDeactivate: [askBeforeLoss],
    // The guard belongs to the entry, not to the component: a second address for an editor needs
    // its own canDeactivate, or it can be left without a question.
    loadComponent: () => import('../screens/dashboards/editor/dashboard-editor'),
  },
  {
    path: 'dashboards/:id',
    title: 'Dashboard',
    loadComponent: () => import('../screens/dashboards/view/dashboard-view'),
  },
  { path: 'inbox', title: 'Inbox', loadComponent: () => import('../screens/inbox/inbox') },
  {
    path: 'assistant',
    title: 'Assistant',
    loadComponent: () => import('../screens/assistant/assistant'),
  },
  {
    path: 'skills',
    title: 'Skills',
    canDeactivate: [askBeforeLoss],
    loadComponent: () => import('../screens/skills/skills'),
  },
  {
    path: 'projects',
    title: 'Projects',
    loadComponent: () => import('../screens/projects/projects'),
  },
  {
    path: 'projects/:id',
    title: 'Project',
    loadComponent: () => import('../screens/projects/open/project-open'),
  },
  {
    path: 'projects/:projectId/workspace/:id',
    title: 'Project Workspace',
    canDeactivate: [askBeforeCommandsEnd],
    // The same page as for tasks/:id/workspace. Both addresses call their last variable part id,
    // and this one adds the project: /projects/7/workspace/42 gives projectId "7" and id "42". A
    // renamed parameter has to change in both entries and in the page.
    loadComponent: () => import('../screens/tasks/workspace/task-workspace-page'),
  },
  {
    path: 'tasks',
    title: 'Tasks',
    loadComponent: () => import('../screens/tasks/tasks-workspace'),
  },
  {
    path: 'tasks/:id',
    title: 'Task Details',
    loadComponent: () => import('../screens/tasks/detail/task-detail'),
  },
  {
    path: 'tasks/:id/workspace',
    title: 'Task Workspace',
    canDeactivate: [askBeforeCommandsEnd],
    // Guarded like the workspace inside a project. The details and the history of a task have no
    // such guard.
    loadComponent: () => import('../screens/tasks/workspace/task-workspace-page'),
  },
  {
    path: 'tasks/:id/history',
    title: 'Execution History',
    loadComponent: () => import('../screens/tasks/history/task-history-page'),
  },
  {
    path: 'apps/new',
    title: 'Create App',
    data: { screen: 'app-editor' },
    canDeactivate: [askBeforeLoss],
    // Creating and editing share one component and the same data. Here the address carries no id,
    // while apps/:id/edit has one.
    loadComponent: () => import('../screens/apps/editor/app-editor'),
  },
  { path: 'apps/forms', pathMatch: 'full', redirectTo: 'apps' },
  {
    path: 'apps/templates/new',
    title: 'Create App Template',
    data: { screen: 'app-template-editor' },
    canDeactivate: [askBeforeLoss],
    loadComponent: () => import('../screens/apps/templates/editor/app-template-editor'),
  },
  {
    path: 'apps/templates/:id/edit',
    title: 'Edit App Template',
    data: { screen: 'app-template-editor' },
    canDeactivate: [askBeforeLoss],
    loadComponent: () => import('../screens/apps/templates/editor/app-template-editor'),
  },
  {
    path: 'apps/templates',
    title: 'App Templates',
    loadComponent: () => import('../screens/apps/templates/app-templates'),
  },
  {
    path: 'apps/:id/edit',
    title: 'Edit App',
    data: { screen: 'app-editor' },
    canDeactivate: [askBeforeLoss],
    // Only the edit address takes an app's id; /apps/7 alone matches nothing above the catch-all
    // and ends at home. Should an entry apps/:id be added, it must stand below the fixed addresses
    // of two parts, or it would take "categories" for an id.
    loadComponent: () => import('../screens/apps/editor/app-editor'),
  },
  {
    path: 'apps/categories',
    title: 'App Categories',
    loadComponent: () => import('../screens/apps/categories/app-categories'),
  },
  { path: 'apps', title: 'Apps', loadComponent: () => import('../screens/apps/apps') },
  {
    path: 'workflows/new',
    title: 'Create Workflow',
    data: { screen: 'workflow-editor' },
    canDeactivate: [askBeforeLoss],
    loadComponent: () => import('../screens/workflows/editor/workflow-editor'),
  },
  {
    path: 'workflows/notification-channels',
    title: 'Workflow Notification Channels',
    canDeactivate: [askBeforeLoss],
    loadComponent: () =>
      import('../screens/workflows/notification-channels/workflow-notification-channels'),
  },
  {
    path: 'workflows/:id/edit',
    title: 'Edit Workflow',
    data: { screen: 'workflow-editor' },
    canDeactivate: [askBeforeLoss],
    loadComponent: () => import('../screens/workflows/editor/workflow-editor'),
  },
  {
    path: 'workflows',
    title: 'Workflows',
    loadComponent: () => import('../screens/workflows/workflows'),
  },
  {
    path: 'knowledge',
    title: 'Knowledge',
    loadComponent: () => import('../screens/knowledge/knowledge'),
  },
  { path: 'computer-controller', pathMatch: 'full', redirectTo: 'workflows' },
  { path: 'agents', title: 'Agents', loadComponent: () => import('../screens/agents/agents') },
  { path: 'providers', pathMatch: 'full', redirectTo: 'agents' },
  {
    path: 'integrations/categories',
    title: 'Connector Categories',
    loadComponent: () => import('../screens/integrations/categories/connector-categories'),
  },
  { path: 'support', title: 'Support', loadComponent: () => import('../screens/support/support') },
  { path: 'data-sources', redirectTo: toDatabaseConnectors },
  { path: 'catalogs', pathMatch: 'full', redirectTo: 'apps/templates' },
  {
    path: 'integrations',
    title: 'Connectors',
    canDeactivate: [askBeforeLoss],
    // Also the target of data-sources, which arrives here with kind=database in the query. The
    // query plays no part in the choice of the entry.
    loadComponent: () => import('../screens/integrations/integrations'),
  },
  { path: 'scheduler', pathMatch: 'full', redirectTo: 'tasks' },
  { path: 'webhooks', pathMatch: 'full', redirectTo: '/tasks?tab=triggers' },
  { path: 'logs', title: 'Logs', loadComponent: () => import('../screens/logs/logs') },
  { path: 'account', title: 'Account', loadComponent: () => import('../screens/account/account') },
  {
    path: 'settings',
    title: 'Settings',
    canDeactivate: [askBeforeLoss],
    loadComponent: () => import('../screens/settings/settings'),
  },
  {
    path: 'analytics',
    title: 'Analytics',
    loadComponent: () => import('../screens/analytics/analytics'),
  },
  {
    path: 'marketplace',
    title: 'Marketplace',
    loadComponent: () => import('../screens/marketplace/marketplace'),
  },
  ...workshop,
  { path: '**', redirectTo: 'home' },
];

/** Database connections live among the connectors. A repeated or empty key is dropped. */
function toDatabaseConnectors({ queryParams }: PartialMatchRouteSnapshot): UrlTree {
  // Only these three keys pass. A key given twice arrives as an array and a missing one as
  // undefined, so the test for a string drops both: ?connection=7&returnTo=a&returnTo=b&new= keeps
  // just connection. The list above uses this function before its declaration, which works because
  // function declarations are hoisted; a const would fail while the module loads.
  const kept = ['connection', 'returnTo', 'new'].filter(
    (key) => typeof queryParams[key] === 'string' && queryParams[key] !== '',
  );
  // inject works here because the router calls redirect functions in an injection context. None of
  // the kept keys is called kind, so the spread can't replace "database". The entry has no
  // pathMatch, so /data-sources/x comes here too, and its rest is lost because the address is
  // built anew.
  return inject(Router).createUrlTree(['/integrations'], {
    queryParams: {
      kind: 'database',
      ...Object.fromEntries(kept.map((key) => [key, queryParams[key]])),
    },
  });
}
