/*
 * Keeps the categories under which connectors are filed. Reading the list also completes it: names
 * found on connectors become categories, and one is marked as the default if none is. Creating,
 * removing and resolving a name go through that read first, so they see names that so far stood
 * only on a connector. Written names are normalized before they are compared or stored. Changes
 * asked for by the user are audited, while categories added by the read are not.
 */
import type { ConnectorCategory } from '#shared/records/app';

import { recordAudit } from '../../audit/audit';
import { Id } from '../../core/ids';
import { apiIntegrationRepo } from '../../database/repos/api-integration-repo';
import { connectorCategoryRepo } from '../../database/repos/connector-category-repo';

/** Where imports are filed until the user says otherwise. */
export const DEFAULT_CONNECTOR_CATEGORY_NAME = 'Imported APIs';

const MAX_NAME_LENGTH = 40;

/**
 * Makes one space of each run of white space and cuts at 40 characters. The last trim is for a cut
 * that lands right behind a space: 39 letters, a space and more letters would otherwise keep that
 * space at the end.
 */
const normalizeName = (name: string) =>
  name.trim().replace(/\s+/g, ' ').slice(0, MAX_NAME_LENGTH).trim();

/** The headings under which the user files connectors. One of them takes whatever has no other. */
export const connectorCategoryService = {
  /** Names that connectors are filed under already become categories, and one is the default. */
  list(): ConnectorCategory[] {
    const stored = connectorCategoryRepo.list();
    const names = new Set(stored.map(({ name }) => name));
    for (const used of connectorCategoryRepo.usedCategoryNames()) {
      const name = normalizeName(used);
      if (names.has(name)) continue;
      connectorCategoryRepo.create(Id.apiIntegration(), name);
      // Another spelling in use can normalize to the same name, so without this line the next
      // round would try to create it twice.
      names.add(name);
    }
    const hasDefault = stored.some(({ isDefault }) => isDefault);
    // Creates the usual category only if its name is free. If it exists without being the default,
    // it is marked further down instead.
    if (!hasDefault && !names.has(DEFAULT_CONNECTOR_CATEGORY_NAME)) {
      connectorCategoryRepo.create(Id.apiIntegration(), DEFAULT_CONNECTOR_CATEGORY_NAME, true);
    }
    const categories = connectorCategoryRepo.list();
    if (categories.some(({ isDefault }) => isDefault)) return categories;
    const named = categories.find(({ name }) => name === DEFAULT_CONNECTOR_CATEGORY_NAME);
    const chosen = named ?? categories[0];
    if (chosen) connectorCategoryRepo.setDefault(chosen.id);
    // Read again, because the rows in hand date from before the mark was set.
    return connectorCategoryRepo.list();
  },

  defaultCategory(): ConnectorCategory | undefined {
    const categories = connectorCategoryService.list();
    return categories.find(({ isDefault }) => isDefault) ?? categories[0];
  },

  defaultCategoryName: (): string =>
    connectorCategoryService.defaultCategory()?.name ?? DEFAULT_CONNECTOR_CATEGORY_NAME,

  create(written: string): ConnectorCategory {
    const name = requireName(written);
    // Called for its effect, not its result: a name that so far stands only on a connector becomes
    // a category here, so the check below finds it taken.
    connectorCategoryService.list();
    refuseTaken(name);
    const category = connectorCategoryRepo.create(Id.apiIntegration(), name);
    recordAudit({ action: 'Connector Category Created', newValue: { id: category.id, name } });
    return category;
  },

  /** Its connectors move with it. */
  update(id: string, written: string): ConnectorCategory {
    const name = requireName(written);
    const before = requireCategory(id);
    // Its own id is let through, so saving a category under the name it already has does not fail.
    refuseTaken(name, id);
    const category = connectorCategoryRepo.update(id, name);
    recordAudit({
      action: 'Connector Category Renamed',
      oldValue: { name: before.name },
      newValue: { id, name },
    });
    return category;
  },

  /** Its connectors move to the default category. */
  remove(id: string): void {
    const categories = connectorCategoryService.list();
    const category = categories.find((one) => one.id === id);
    if (!category) return;
    if (category.isDefault) {
      throw new Error(
        'This is the default category, so imported APIs are filed here. Rename it, or make another category the default first.',
      );
    }
    const others = categories.filter((one) => one.id !== id);
    // The category to remove is not the default at this point, so the default is looked for among
    // the others and takes the connectors.
    const receiver = others.find(({ isDefault }) => isDefault) ?? others[0];
    if (!receiver) throw new Error('At least one category must remain.');
    connectorCategoryRepo.remove(id, receiver.name);
    recordAudit({
      action: 'Connector Category Deleted',
      oldValue: { id, name: category.name },
      newValue: { reassignedTo: receiver.name },
    });
  },

  makeDefault(id: string): ConnectorCategory[] {
    const { name } = requireCategory(id);
    connectorCategoryRepo.setDefault(id);
    recordAudit({ action: 'Connector Default Category Changed', newValue: { id, name } });
    return connectorCategoryRepo.list();
  },

  /** The user's own category of that name, or the default one: no document adds a heading. */
  resolveCategoryName(suggested?: string | null): string {
    // Case counts only for display: "DEV tools " is compared as "dev tools" and gives back the
    // stored spelling "Dev Tools".
    const name = normalizeName(suggested ?? '').toLowerCase();
    const known = connectorCategoryService
      .list()
      .find((category) => category.name.toLowerCase() === name);
    return known?.name ?? connectorCategoryService.defaultCategoryName();
  },

  // Compares exactly, so it expects the name as it is stored, not as a user may have typed it.
  usageCount: (name: string): number =>
    apiIntegrationRepo.list().filter(({ category }) => category === name).length,
};

function requireName(written: string): string {
  const name = normalizeName(written);
  if (!name) throw new Error('A category needs a name.');
  return name;
}

function requireCategory(id: string): ConnectorCategory {
  const category = connectorCategoryRepo.get(id);
  if (!category) throw new Error('Category not found.');
  return category;
}

/**
 * Without an own id, as for a new category, whoever holds the name is in the way.
 */
function refuseTaken(name: string, ownId?: string): void {
  const other = connectorCategoryRepo.findByName(name);
  if (other && other.id !== ownId) throw new Error(`"${name}" already exists.`);
}
