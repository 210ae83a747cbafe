/*
 * Checks where addresses lead after redirects, and which title the document then has. Each row
 * runs against a fresh router with the real paths but empty screens, so no screen's own code takes
 * part.
 */
import { Location } from '@angular/common';
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';

import { emptyScreens } from './empty-screens.fixture';

describe('routes', () => {
  // Each row holds the address entered, the address expected at the end and the title. For data
  // sources, x=1 is dropped while connection and returnTo are carried over, and a connection given
  // twice is left out altogether.
  it.each([
    ['/', '/home', 'Home'],
    ['/nowhere', '/home', 'Home'],
    ['/dashboard', '/dashboards', 'Dashboards'],
    ['/dashboards/abc', '/dashboards/abc', 'Dashboard'],
    ['/dashboards/abc/edit', '/dashboards/abc/edit', 'Edit Dashboard'],
    ['/projects/P1/workspace/T1', '/projects/P1/workspace/T1', 'Project Workspace'],
    ['/tasks/T1/workspace?standalone=1', '/tasks/T1/workspace?standalone=1', 'Task Workspace'],
    ['/apps/templates', '/apps/templates', 'App Templates'],
    ['/apps/templates/A1/edit', '/apps/templates/A1/edit', 'Edit App Template'],
    ['/apps/forms', '/apps', 'Apps'],
    ['/apps/A1/edit', '/apps/A1/edit', 'Edit App'],
    ['/providers', '/agents', 'Agents'],
    ['/scheduler', '/tasks', 'Tasks'],
    ['/webhooks', '/tasks?tab=triggers', 'Tasks'],
    ['/catalogs', '/apps/templates', 'App Templates'],
    [
      '/data-sources?x=1&returnTo=%2Fworkflows&connection=c1',
      '/integrations?kind=database&connection=c1&returnTo=%2Fworkflows',
      'Connectors',
    ],
    ['/data-sources?new=', '/integrations?kind=database', 'Connectors'],
    ['/data-sources?connection=a&connection=b', '/integrations?kind=database', 'Connectors'],
  ])('%s leads to %s', async (address, url, title) => {
    TestBed.configureTestingModule({ providers: [provideRouter(emptyScreens)] });
    const harness = await RouterTestingHarness.create();
    await harness.navigateByUrl(address);
    // Compares path and query together, so the order of the query parameters matters as well.
    expect(TestBed.inject(Location).path()).toBe(url);
    expect(document.title).toBe(title);
  });
});
