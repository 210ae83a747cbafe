import { z } from 'zod';

import { connectorStructure } from '#shared/connectors/normalize-endpoints';
import { DASHBOARD_BUNDLE_KIND } from '#shared/dashboards/dashboard-bundle';
import { normalizeDashboard } from '#shared/dashboards/normalize-dashboard';
import { appTemplateSchema } from '#shared/forms/template';
import type { MarketplaceItemType } from '#shared/records/marketplace';

import { type AppBundle, installAppBundle, readAppBundle } from '../apps/bundles/app-bundle';
import { appService } from '../apps/app-service';
import { templateService } from '../apps/templates/template-service';
import { sha256 } from '../core/crypto';
import { dashboardService } from '../dashboards/dashboard-service';
import { appFormRepo } from '../database/repos/app-form-repo';
import { appTemplateRepo } from '../database/repos/app-template-repo';
import { connectorProvenanceService } from '../integrations/connector-provenance-service';
import { apiIntegrationRepo } from '../database/repos/api-integration-repo';
import { compileConnectorManifest } from '../integrations/manifests/compile-connector-manifest';
import { connectorSdkService } from '../integrations/manifests/connector-sdk-service';
import { getWorkflow } from '../records/read-workflow';
import type { BundledWorkflows } from '../workflows/promotion/bundled-workflows';
import {
  type Installation,
  installedId,
  installWorkflows,
} from '../workflows/promotion/install-workflows';
import { readWorkflowBundle } from '../workflows/promotion/workflow-bundle';
import { appPackage, workflowPackage } from './packages';

const suffix = '(marketplace)';

interface Place {
  readonly itemId: string;
  /** What an earlier installation of the item made. */
  readonly earlierId: string | undefined;
}

/** A checked package that can be installed. */
export interface Installable {
  /** The resource that it becomes. Whatever has this id already is replaced. */
  readonly id: string | undefined;
  /** The names of what else is replaced and has no history. It may be here without the resource. */
  readonly parts?: readonly string[];
  /** Answers the id of the resource. */
  install(): string;
}

interface ItemKind {
  /** Checks the package. Nothing is stored before `install`. */
  open(value: unknown, place: Place): Installable;
  find(id: string): { readonly name: string } | null | undefined;
  /** All that an update replaces. It may fail where something of it is missing. */
  contents(id: string): unknown;
  /** The workflow that needs the secrets of the item. */
  workflowId?(id: string): string | undefined;
}

const dashboardSchema = z.object({
  kind: z.literal(DASHBOARD_BUNDLE_KIND).optional(),
  version: z.number().optional(),
  dashboard: z.looseObject({
    name: z.string().min(1).max(200),
    description: z.string().max(2000).default(''),
    category: z.string().max(80).optional(),
  }),
});

const templateSchema = z.object({
  name: z.string().min(1),
  description: z.string().default(''),
  template: appTemplateSchema,
  presentation: z.record(z.string(), z.unknown()).optional(),
});

/** Who installs an item again, or on another machine, gets the same record. */
const stableId = (prefix: string, itemId: string): string =>
  prefix + sha256(`marketplace\0${itemId}`).slice(0, 20);

/** What is different about each type of item. */
const KINDS: Readonly<Record<MarketplaceItemType, ItemKind>> = {
  APP: {
    open(value, { itemId, earlierId }) {
      const bundle = readAppBundle(value);
      const installation = { suffix, marketplaceItem: itemId };
      const id = earlierId ?? installedId('app', bundle.app.name, installation);
      return {
        id,
        parts: partsHere(bundle, installation),
        install: () => installAppBundle(bundle, { ...installation, existingId: id }).id,
      };
    },
    find: appService.get,
    contents: (id) => appPackage(id),
    workflowId: (id) => appService.get(id)?.workflowId,
  },
  WORKFLOW: {
    open(value, { itemId, earlierId }) {
      const bundle = readWorkflowBundle(value);
      const installation = { suffix, marketplaceItem: itemId };
      const id = earlierId ?? installedId('workflow', bundle.workflow.id, installation);
      return {
        id,
        parts: partsHere(bundle, installation),
        install() {
          // A workflow that was deleted is made anew.
          const isThere = getWorkflow(id) !== null;
          return installWorkflows(bundle, { ...installation, ...(isThere && { existingId: id }) })
            .id;
        },
      };
    },
    find: getWorkflow,
    contents: (id) => workflowPackage(id),
    workflowId: (id) => id,
  },
  DASHBOARD: {
    open(value, { itemId, earlierId }) {
      const { dashboard } = dashboardSchema.parse(value);
      const { name, description, category = 'General' } = dashboard;
      const definition = { ...normalizeDashboard(dashboard), description };
      const id = earlierId ?? stableId('DS', itemId);
      return {
        id,
        install: () =>
          dashboardService.upsert({ id, name, category, definition }, { byMarketplace: true }).id,
      };
    },
    find: dashboardService.get,
    contents(id) {
      // Which dashboards lead to it is their matter.
      const dashboard = dashboardService.get(id);
      return dashboard && normalizeDashboard(dashboard);
    },
  },
  CONNECTOR: {
    open(value) {
      const { manifest } = compileConnectorManifest(value);
      return {
        id: connectorProvenanceService.installedIntegrationId(manifest.id),
        install: () => installConnector(JSON.stringify(value)),
      };
    },
    find: (id) => apiIntegrationRepo.get(id),
    contents(id) {
      const connector = apiIntegrationRepo.get(id);
      // The user's own credential stays, and is no change.
      return connector && connectorStructure(connector, connector.headers);
    },
  },
  TEMPLATE: {
    open(value, { itemId, earlierId }) {
      const { name, description, template, presentation } = templateSchema.parse(value);
      const id = earlierId ?? stableId('AT', itemId);
      return {
        id,
        install: () =>
          templateService.save(
            {
              id,
              name: `${name} ${suffix}`,
              description,
              template,
              enabled: true,
              ...(presentation && { presentation }),
            },
            { byMarketplace: true },
          ).id,
      };
    },
    find: appTemplateRepo.get,
    contents: appTemplateRepo.get,
  },
};

/** The templates and the form that an earlier installation of a bundle has made. */
function partsHere(
  { templates, form }: BundledWorkflows & Partial<Pick<AppBundle, 'form'>>,
  installation: Installation,
): string[] {
  const parts = [
    ...templates.map(({ id, name }) =>
      appTemplateRepo.get(installedId('template', id || name, installation)),
    ),
    form && appFormRepo.get(installedId('form', form.name, installation)),
  ];
  return parts.flatMap((part) => part?.name ?? []);
}

function installConnector(text: string): string {
  const { certificationStatus, digest, publisherKeyFingerprint } = connectorSdkService.review(text);
  if (certificationStatus === 'fail') {
    throw new Error('Connector is incompatible with this Orvane version and cannot be installed.');
  }
  return connectorSdkService.install(text, {
    expectedDigest: digest,
    expectedPublisherFingerprint: publisherKeyFingerprint,
  }).id;
}

interface Resource {
  readonly type: MarketplaceItemType;
  readonly resourceId: string;
}

/** Fails with what is wrong with a package, in words that help who installs it. */
export function openPackage(type: MarketplaceItemType, value: unknown, place: Place): Installable {
  try {
    return KINDS[type].open(value, place);
  } catch (error) {
    if (!(error instanceof z.ZodError)) throw error;
    throw new Error(
      "This package can't be read: it is damaged, or made for another version of Orvane. Nothing was installed.",
      { cause: error },
    );
  }
}

/** What an item became here, as long as it is still there. */
export const findResource = ({ type, resourceId }: Resource) =>
  KINDS[type].find(resourceId) ?? undefined;

/** The workflow whose secrets a resource uses, if it has one. */
export const workflowOf = ({ type, resourceId }: Resource): string | undefined =>
  KINDS[type].workflowId?.(resourceId);

/** Stays the same until somebody changes the resource, or what it came with. */
export function resourceDigest({ type, resourceId }: Resource): string {
  try {
    return sha256(JSON.stringify(KINDS[type].contents(resourceId), withoutTimes));
  } catch {
    return '';
  }
}

const withoutTimes = (key: string, value: unknown) =>
  ['exportedAt', 'createdAt', 'updatedAt'].includes(key) ? undefined : value;
