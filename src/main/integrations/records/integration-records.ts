/*
 * Saves, copies and removes connectors, and keeps the rules that tie one to its credential, its
 * browser sign-in and its publisher. A save first puts back hidden values, then checks the result,
 * writes the row, and last adjusts the sign-in data held by the OAuth service. Copying goes
 * through that same save. Setting a credential writes the stored row back with that one value
 * changed, and does not consult the publisher's lock.
 */
import { assertSafeDestinationUrl } from '#node/network/destination-guard';
import { connectorInUseMessage } from '#shared/connectors/connector-references';
import { movesElsewhere } from '#shared/connectors/moves-elsewhere';
import { connectorStructure, normalizeEndpoints } from '#shared/connectors/normalize-endpoints';
import type { ApiParameter } from '#shared/records/api-endpoint';
import type { ApiIntegration } from '#shared/records/integration';

import {
  apiIntegrationRepo,
  type StoredApiIntegration,
} from '../../database/repos/api-integration-repo';
import { assertBasicCredentials } from '../../http/credentials';
import { installationReceiptForResource } from '../../records/installation-receipts';
import { connectorProvenanceService } from '../connector-provenance-service';
import { connectorUsageService } from '../connector-usage-service';
import { managedOAuthService } from '../managed-oauth-service';
import { effectiveCredential } from './effective-credential';
import type { ApiIntegrationChange } from './integration-change';
import { withKeptValues } from './kept-values';
import { redactIntegration } from './redact-integration';

interface SaveOptions {
  /** A publisher's own new version may change what the publisher locked. */
  readonly isInstall?: boolean;
}

/** Stores a connector with everything that must hold for it. */
export function saveIntegration(
  change: ApiIntegrationChange,
  { isInstall = false }: SaveOptions = {},
): StoredApiIntegration {
  const stored = change.id ? apiIntegrationRepo.get(change.id) : null;
  // Comes first so that the checks below, the lock included, compare real values and not dots. The
  // clear flag is split off because it is an instruction, not part of the row.
  const { clearCredential, ...input } = withKeptValues(change, stored);
  const { id, authType, baseUrl } = input;
  if (stored && !isInstall) refuseLockedChange(stored, input);
  if (!input.name.trim()) throw new Error('Integration name is required.');
  // A blank address is accepted, and anything else must be valid.
  if (baseUrl.trim()) validateBaseUrl(baseUrl);

  // May be null although a credential is stored, for example when the address moved to another
  // host or the type changed from bearer to api-key.
  const credential = effectiveCredential(stored, { ...input, clearCredential });
  if (authType === 'basic' && credential) assertBasicCredentials(credential);
  const endpoints = normalizeEndpoints(input.endpoints);
  if (endpoints.length === 0) throw new Error('Add at least one endpoint to this integration.');

  // The login alone makes this header.
  const kept = (headers: readonly ApiParameter[] = []) =>
    headers.filter(
      ({ key }) => authType !== 'basic' || key.trim().toLowerCase() !== 'authorization',
    );
  // Saving null is not enough here: a stored credential that cannot be read outlasts an ordinary
  // save. This stands after the checks, so a refused save does not lose the credential.
  if (id && clearCredential) apiIntegrationRepo.forgetCredential(id);
  const saved = apiIntegrationRepo.upsert({
    ...input,
    authValue: credential,
    headers: kept(input.headers),
    endpoints: endpoints.map((endpoint) => ({ ...endpoint, headers: kept(endpoint.headers) })),
  });
  // Uses the saved id, since a new connector may come without one. Leaving OAuth removes all its
  // sign-in data, whereas a move to another address drops just the secrets.
  if (authType !== 'oauth2') managedOAuthService.removeIntegration(saved.id);
  else if (stored && movesElsewhere(stored.baseUrl, baseUrl)) {
    managedOAuthService.forgetSecrets(saved.id);
  }
  return saved;
}

/**
 * A connector without a receipt, or with one that allows a fork, may change freely. Otherwise the
 * structure before and after must be equal.
 */
function refuseLockedChange(stored: StoredApiIntegration, input: ApiIntegrationChange): void {
  const receipt = installationReceiptForResource(stored.id, 'CONNECTOR');
  if (!receipt || receipt.allowFork) return;
  const before = connectorStructure(stored, stored.headers);
  // A change that leaves out the headers is compared with the stored ones, so leaving them out
  // does not count as an edit.
  if (connectorStructure(input, input.headers ?? stored.headers) === before) return;
  throw new Error(
    'This connector was installed from the Marketplace with editing disabled by its publisher. You can still set its credential.',
  );
}

export function validateBaseUrl(baseUrl: string): URL {
  const url = URL.parse(baseUrl.trim());
  if (!url) {
    throw new Error('The base URL is not a complete address. Begin it with https:// or http://.');
  }
  if (!/^https?:$/.test(url.protocol)) throw new Error('Base URL must use http or https.');
  assertSafeDestinationUrl(url, 'Base URL');
  return url;
}

/** Works on a locked connector too. An empty credential removes the stored one. */
export function setCredential(input: {
  readonly id: string;
  readonly authValue: string | null;
}): ApiIntegration {
  const stored = requireIntegration(input.id);
  const { authType, name } = stored;
  if (authType === 'oauth2') {
    throw new Error(
      `"${name}" signs in with your browser — use Connect instead of entering a credential.`,
    );
  }
  if (authType === 'none') {
    throw new Error(`"${name}" does not use a credential. Change its authentication type first.`);
  }
  const authValue = input.authValue?.trim() || null;
  if (authType === 'basic' && authValue) assertBasicCredentials(authValue);
  // As in a save, writing null would leave an unreadable credential in place, so it is forgotten
  // explicitly.
  if (!authValue) apiIntegrationRepo.forgetCredential(stored.id);
  return redactIntegration(apiIntegrationRepo.upsert({ ...stored, authValue }));
}

/** A copy that can be edited. A browser sign-in has to be made again for it. */
export function duplicateIntegration(id: string): StoredApiIntegration {
  // Without an id the save finds nothing stored, so the publisher's lock does not apply and the
  // copied credential counts as a newly entered one. " Mail " becomes "Mail Copy", and a blank
  // name "Untitled Copy".
  const { id: _, name, ...copied } = requireIntegration(id);
  return saveIntegration({ ...copied, name: `${name.trim() || 'Untitled'} Copy` });
}

export function removeIntegration(id: string): void {
  // Asked before anything is deleted, so a connector in use keeps its row, its sign-in and its
  // provenance.
  const usages = connectorUsageService.usages('api', id);
  if (usages.length > 0) {
    const { name } = requireIntegration(id);
    throw new Error(connectorInUseMessage('connector', name, usages));
  }
  apiIntegrationRepo.remove(id);
  managedOAuthService.removeIntegration(id);
  connectorProvenanceService.remove(id);
}

function requireIntegration(id: string): StoredApiIntegration {
  const integration = apiIntegrationRepo.get(id);
  if (!integration) throw new Error('Connector not found.');
  return integration;
}
