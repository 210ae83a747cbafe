import type { ApiIntegration } from '#shared/records/integration';

import { apiIntegrationRepo } from '../database/repos/api-integration-repo';
import { standIn } from '../standin';

export const apiIntegrationService = standIn('Imported APIs', () => ({
  /** Without credentials. */
  listForRenderer: (): ApiIntegration[] => [],
  /** With its credential, for this process alone. */
  get: apiIntegrationRepo.get,
}));
