import { SECOND, answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import {
  apiIntegrationSchema,
  apiParameterSchema,
  apiSourceTypeSchema,
} from '#shared/commands/inputs/api-integration';
import { idSchema } from '#shared/commands/inputs/record-id';
import { z } from '#shared/commands/schema-language';
import type {
  ConnectionProbeResult,
  EndpointTestResult,
  OAuthDiscoveryResult,
  SpecPreview,
} from '#shared/records/api-document';
import type { ApiIntegration } from '#shared/records/integration';

export const events = eventGroup({});

/** Imported APIs. */
export const commands = commandGroup('integrations', {
  list: {},
  get: {},
  upsert: {},
  setCredential: { channel: 'integrations:set-credential' },
  duplicate: {},
  remove: {},
  importSpec: { channel: 'integrations:import-spec' },
  previewSpec: { channel: 'integrations:preview-spec' },
  discoverOAuth: { channel: 'integrations:discover-oauth' },
  testSpecConnection: { channel: 'integrations:test-spec-connection' },
  testEndpoint: { channel: 'integrations:test-endpoint', slowAfter: 15 * SECOND },
});

/** The description of an API: its text, or else where it is. */
const documentSchema = () =>
  z.object({
    sourceType: apiSourceTypeSchema(),
    specText: z.string().optional(),
    sourceUri: z.string().nullish(),
  });

export const contracts = () => ({
  list: answers<readonly ApiIntegration[]>(),
  get: takes(idSchema).answers<ApiIntegration | null>(),
  upsert: takes(apiIntegrationSchema).answers<ApiIntegration>(),
  /** An empty credential removes the stored one. */
  setCredential: takes(() =>
    z.object({ id: z.string().min(1).max(200), authValue: z.string().max(16_384).nullable() }),
  ).answers<ApiIntegration>(),
  duplicate: takes(idSchema).answers<ApiIntegration>(),
  /** Fails while something uses the connector. */
  remove: takes(idSchema).answers<{ readonly id: string }>(),
  importSpec: takes(() =>
    documentSchema().extend({ name: z.string().min(1).max(120), category: z.string().optional() }),
  ).answers<ApiIntegration>(),
  /** What an import would create. Nothing is stored. */
  previewSpec: takes(documentSchema).answers<SpecPreview>(),
  /** Null when the API does not say where to sign in. */
  discoverOAuth: takes(() =>
    z.object({ baseUrl: z.string().min(1) }),
  ).answers<OAuthDiscoveryResult | null>(),
  testSpecConnection: takes(() =>
    z.object({
      sourceType: apiSourceTypeSchema(),
      specText: z.string().min(1),
      baseUrl: z.string().optional(),
      credential: z.string().optional(),
    }),
  ).answers<ConnectionProbeResult>(),
  /** Calls an endpoint of a connector as it is in the editor. */
  testEndpoint: takes(() =>
    z.object({
      integration: apiIntegrationSchema(),
      endpointId: z.string().min(1),
      pathParams: z.array(apiParameterSchema()).optional(),
    }),
  ).answers<EndpointTestResult>(),
});
