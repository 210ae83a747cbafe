import type { ApiIntegration } from '#shared/records/integration';

import { apiIntegrationRepo } from '../database/repos/api-integration-repo';
import { discoverOAuthEndpoints } from './oauth/discover-endpoints';
import { importSpec, previewSpec } from './records/api-documents';
import {
  duplicateIntegration,
  removeIntegration,
  saveIntegration,
  setCredential,
} from './records/integration-records';
import { redactIntegration } from './records/redact-integration';
import { testEndpoint } from './runtime/endpoint-test';
import { executeTool } from './runtime/execute-tool';
import { testSpecConnection } from './runtime/probe-api';

export const apiIntegrationService = {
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
  testSpecConnection,
  discoverOAuthEndpoints,
  /** Calls an endpoint as it is in the editor, saved or not. */
  testEndpoint,
  /** Calls an endpoint as a tool. An error status is an answer too. */
  executeTool,
};
