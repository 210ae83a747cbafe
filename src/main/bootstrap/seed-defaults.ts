import { migrateCatalogsToTemplates } from '../apps/templates/catalog-migration';
import { createLogger } from '../core/logger';
import { BUILT_IN_CONTENT } from './built-in-content';
import { ensureActiveProvider, migrateLegacyProviders } from './provider-repairs';
import { seed } from './seeders';
import { seedTaskTrackerDashboard } from './task-tracker/seed-task-tracker';

const logger = createLogger('seed');

/** Brings a profile's built-in content up to date, once in every start. */
export function seedDefaults(): void {
  try {
    migrateCatalogsToTemplates();
  } catch (error) {
    logger.warn('Could not move catalogs to Templates; will retry next launch', { error });
  }
  migrateLegacyProviders();
  ensureActiveProvider();
  // Lists begin with what was written last: there, people find the apps that need no preparation.
  seedTaskTrackerDashboard();
  BUILT_IN_CONTENT.forEach(seed);
}
