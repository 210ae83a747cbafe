import type {
  ConnectionProbeResult,
  EndpointTestResult,
  OAuthDiscoveryResult,
} from '#shared/records/api-document';
import type { ApiParameter } from '#shared/records/api-endpoint';
import type { ApiIntegration } from '#shared/records/integration';

import { apiIntegrationRepo } from '../database/repos/api-integration-repo';
import { standIn } from '../standin';
import { type ApiDocumentSource, importSpec, previewSpec } from './records/api-documents';
import {
  type ApiIntegrationChange,
  duplicateIntegration,
  removeIntegration,
  saveIntegration,
  setCredential,
} from './records/integration-records';
import { redactIntegration } from './records/redact-integration';

export const apiIntegrationService = standIn('Imported APIs', (missing) => ({
  /** With their credentials, for this process alone. */
  list: apiIntegrationRepo.list,
  get: apiIntegrationRepo.get,

  listForRenderer: (): ApiIntegration[] => apiIntegrationRepo.list().map(redactIntegration),
  getForRenderer(id: string): ApiIntegration | null {
    const integration = apiIntegrationRepo.get(id);
    return integration && redactIntegration(integration);
  },

  upsert: saveIntegration,
  setCredential,
  duplicate: duplicateIntegration,
  /** Fails while a workflow uses the connector. */
  remove: removeIntegration,

  importSpec,
  previewSpec,
  testSpecConnection: async (
    _input: ApiDocumentSource & {
      baseUrl?: string | undefined;
      credential?: string | undefined;
      allowInsecureTls?: boolean;
    },
  ): Promise<ConnectionProbeResult> => missing(),
  discoverOAuthEndpoints: async (_baseUrl: string): Promise<OAuthDiscoveryResult | null> =>
    missing(),
  testEndpoint: async (_input: {
    integration: ApiIntegrationChange;
    endpointId: string;
    pathParams?: readonly ApiParameter[] | undefined;
  }): Promise<EndpointTestResult> => missing(),
}));
