/*
 * Turns a manifest into what an installation needs: the integration to store, the settings for a
 * browser sign-in, the webhook trigger and a summary of capabilities. Raw input passes the schema
 * first and then takes the same path as a manifest that was checked before. Nothing is stored
 * here; that is left to the caller.
 */
import {
  connectorManifestSchema,
  signInHosts,
  writesRemoteData,
} from '#shared/connectors/manifest/connector-manifest';
import type {
  ConnectorManifest,
  ConnectorOperation,
} from '#shared/connectors/manifest/manifest-fields';
import type { ApiEndpoint } from '#shared/records/api-endpoint';
import type { ConnectorCapabilities } from '#shared/records/connector-package';

import type { OAuthConfigInput } from '../oauth/client-config';
import type { ApiIntegrationChange } from '../records/integration-change';

/** What becomes of a manifest when it is installed. */
export interface CompiledConnector {
  /**
   * What the schema gave back, not the raw input.
   */
  readonly manifest: ConnectorManifest;
  readonly integration: ApiIntegrationChange;
  /** Null when nobody signs in through the browser, or when the user sets that up. */
  readonly oauth2Config: OAuthConfigInput | null;
  readonly webhookTrigger: ConnectorManifest['webhookTrigger'] | null;
  readonly capabilities: ConnectorCapabilities;
}

/** Fails with all that is wrong with the manifest. */
export const compileConnectorManifest = (raw: unknown): CompiledConnector =>
  compileCheckedManifest(connectorManifestSchema.parse(raw));

/**
 * Does no checking of its own, so the manifest must already have passed the schema.
 */
export function compileCheckedManifest(manifest: ConnectorManifest): CompiledConnector {
  const { permissions, operations, auth, webhookTrigger = null } = manifest;
  const { oauth2 } = auth;
  // The set of hosts drops exact repeats and keeps spellings that differ in case. Whether data is
  // written is judged by the operations, not by the permitted methods.
  return {
    manifest,
    integration: integrationOf(manifest),
    oauth2Config: oauth2 ? { ...oauth2, revocationUrl: oauth2.revocationUrl ?? null } : null,
    webhookTrigger,
    capabilities: {
      networkHosts: [...new Set([...permissions.hosts, ...(oauth2 ? signInHosts(oauth2) : [])])],
      methods: permissions.methods,
      operationCount: operations.length,
      writesRemoteData: operations.some(writesRemoteData),
      usesManagedOAuth: oauth2 !== undefined,
      declaresWebhookTrigger: webhookTrigger !== null,
    },
  };
}

function integrationOf(manifest: ConnectorManifest): ApiIntegrationChange {
  const { id, version, name, category, description, publisher, baseUrl, auth } = manifest;
  const origin = `Publisher: ${publisher.name} · Connector ${id} v${version}`;
  // Both kinds send a token in `Authorization` unless the manifest names a header. Other kinds get
  // no default.
  const isToken = auth.type === 'bearer' || auth.type === 'oauth2';
  // In the base address the fragment has to go before the slashes, or those in front of a "#"
  // would remain. The credential starts as null, since none is taken from the manifest.
  return {
    name,
    category,
    description: description ? `${description}\n\n${origin}` : origin,
    // Endpoints are written behind it, and behind a "#" no server would see them.
    baseUrl: baseUrl.replace(/#.*$/s, '').replace(/\/+$/, ''),
    enabled: true,
    authType: auth.type,
    authHeader: auth.header ?? (isToken ? 'Authorization' : null),
    authQueryParam: auth.queryParam ?? null,
    authValue: null,
    headers: [],
    sourceType: 'connector-sdk',
    sourceUri: publisher.url ?? null,
    endpoints: manifest.operations.map(endpointOf),
  };
}

/**
 * Renames `query` to `params` and fills absent lists with empty ones; the other fields pass
 * through as they are.
 */
const endpointOf = ({
  query,
  pathParameters = [],
  cookies = [],
  ...operation
}: ConnectorOperation): ApiEndpoint => ({ ...operation, params: query, pathParameters, cookies });
