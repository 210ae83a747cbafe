import type {
  ConnectionProbeResult,
  EndpointTestResult,
  OAuthDiscoveryResult,
  SpecPreview,
} from '#shared/records/api-document';
import type { ApiParameter } from '#shared/records/api-endpoint';
import type { ApiIntegration, ApiSourceType } from '#shared/records/integration';

import {
  apiIntegrationRepo,
  type StoredApiIntegration,
} from '../database/repos/api-integration-repo';
import { standIn } from '../standin';
import {
  type ApiIntegrationChange,
  duplicateIntegration,
  removeIntegration,
  saveIntegration,
  setCredential,
} from './records/integration-records';
import { redactIntegration } from './records/redact-integration';

/** The description of an API: its text, or else where it is. */
export interface ApiDocumentSource {
  readonly sourceType: ApiSourceType;
  readonly specText?: string | undefined;
  readonly sourceUri?: string | null | undefined;
}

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

  importSpec: async (
    _input: ApiDocumentSource & { name: string; category?: string | undefined },
  ): Promise<StoredApiIntegration> => missing(),
  previewSpec: async (_input: ApiDocumentSource): Promise<SpecPreview> => missing(),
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
