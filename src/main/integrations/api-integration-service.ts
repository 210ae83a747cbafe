import type { ApiIntegration } from '#shared/records/integration';

import { standIn } from '../standin';

export const apiIntegrationService = standIn('Imported APIs', () => ({
  /** Without credentials. */
  listForRenderer: (): ApiIntegration[] => [],
}));
