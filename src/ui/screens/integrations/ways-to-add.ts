/*
 * Defines the ways to add a connector and what happens when one is chosen. The entries are
 * constants without services of their own, so each gets the injector of the page and looks up what
 * it needs there. Most hand over to a list or the installation at once. The gallery and the
 * builder wait for their dialog and refresh the API connectors if something was installed.
 */
import { Dialog } from '@angular/cdk/dialog';
import type { Injector } from '@angular/core';
import { Router } from '@angular/router';

import type { IconName } from '../../kit/icon/icons';
import { MarketplaceGalleryService } from '../../kit/marketplace/marketplace-gallery';
import { openConnectorBuilder } from './builder/open-connector-builder';
import { ConnectorEditor } from './editor/connector-editor';
import { ConnectorInstallation } from './install/connector-installation';
import { ApiConnectorList } from './list/api-connector-list';
import { DatabaseConnectorList } from './list/database-connector-list';
import { McpServerList } from './mcp/mcp-server-list';

/** An entry in the menu of "Add connector". */
export interface WayToAdd {
  /** As addresses name it: `/integrations?new=database`, or `?open=builder`. */
  readonly id: string;
  readonly icon: IconName;
  readonly title: string;
  readonly line: string;
  /** `page` has the services of the page. */
  open(page: Injector): unknown;
}

/**
 * Lookups belong inside open: this list is created when the module loads, before any page and its
 * injector exist.
 */
export const WAYS_TO_ADD: readonly WayToAdd[] = [
  {
    id: 'catalog',
    icon: 'store',
    title: 'From the gallery',
    line: 'Ready-made connectors, installed in one step',
    open: installFromGallery,
  },
  {
    id: 'api',
    icon: 'globe',
    title: 'API or web service',
    line: 'REST APIs — import OpenAPI, Postman, or describe one',
    open: (page) => page.get(ApiConnectorList).create(),
  },
  {
    id: 'database',
    icon: 'database',
    title: 'Database',
    line: 'PostgreSQL, MySQL, SQL Server, Oracle or a SQLite file',
    open: (page) => page.get(DatabaseConnectorList).create(),
  },
  {
    id: 'tool',
    icon: 'plug',
    title: 'Your own tool',
    line: 'A program or service that offers tools for AI agents (MCP)',
    open: (page) => page.get(McpServerList).create(),
  },
  {
    id: 'registry',
    icon: 'download',
    title: 'Install from a registry…',
    line: 'Signed connectors that others have made, one or many in a file',
    open: (page) => page.get(ConnectorInstallation).start(),
  },
  {
    id: 'builder',
    icon: 'puzzle',
    title: 'Connector builder…',
    line: 'Draft, certify and sign a connector that others can install',
    open: buildConnector,
  },
];

/** What was installed opens where its key or sign-in is entered. */
export async function installFromGallery(page: Injector): Promise<void> {
  // Everything is fetched before the first wait. The user may leave the page while the gallery is
  // open, and an injector that has been destroyed can no longer be asked.
  const [list, router] = [page.get(ApiConnectorList), page.get(Router)];
  const [gallery, editor] = [page.get(MarketplaceGalleryService), page.get(ConnectorEditor)];
  const installed = await gallery.open('CONNECTOR', { title: 'Connector Gallery' });
  // Closing the gallery without installing anything ends here, with no refresh.
  if (!installed) return;
  // Comes before the check of the address, so the list is refreshed even if the user has moved on.
  await list.refresh();
  // Whoever has left the page meanwhile is not called back.
  if (!/^\/integrations(?!\/)/.test(router.url)) return;
  // Reached only on the integrations page itself: "/integrations?new=catalog" passes the check,
  // "/integrations/other" does not. Set before navigating, so that it already holds when the
  // address asks for the editor.
  editor.signsInAtOnce = installed.installedId;
  // These parameters replace those in the address, so a "new=catalog" there is gone afterwards.
  const queryParams = { edit: installed.installedId, tab: 'auth' };
  await router.navigate(['/integrations'], { queryParams });
}

/**
 * Leaving the builder without having installed anything changes no list, so the refresh is
 * skipped.
 */
async function buildConnector(page: Injector): Promise<void> {
  const hasInstalled = await openConnectorBuilder(page.get(Dialog));
  if (hasInstalled) await page.get(ApiConnectorList).refresh();
}
