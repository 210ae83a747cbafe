/*
 * Turns a connector's stored sign-in settings into the headers or query parameters of a request,
 * and tells a credential that was never entered from one that can no longer be read.
 */
import { NonRetryableError } from '#shared/errors';

import {
  apiIntegrationRepo,
  type StoredApiIntegration,
} from '../database/repos/api-integration-repo';
import {
  basicCredential,
  bearerCredential,
  type RequestCredential,
  splitBasicCredentials,
} from '../http/credentials';
import { managedOAuthService } from './managed-oauth-service';

/** What a connector's own credential adds to each of its requests. */
export async function connectorCredential({
  id,
  name,
  authType,
  authHeader,
  authQueryParam,
  authValue,
}: Pick<
  StoredApiIntegration,
  'id' | 'name' | 'authType' | 'authHeader' | 'authQueryParam' | 'authValue'
>): Promise<RequestCredential> {
  // The token comes from the sign-in service; authValue plays no part.
  if (authType === 'oauth2') return bearerCredential(await managedOAuthService.getAccessToken(id));
  const credential = authValue?.trim();
  if (!credential) {
    // Returns normally if no credential was ever stored, and the request then goes out without
    // one.
    if (authType !== 'none') refuseUnreadCredential({ id, name });
    return {};
  }
  switch (authType) {
    case 'bearer':
      return bearerCredential(credential, authHeader || undefined);
    case 'basic':
      return basicCredential(...splitBasicCredentials(credential));
    case 'api-key':
      // Header and query parameter are independent: with both names set, the key is sent twice.
      return {
        headers: authHeader ? [[authHeader, credential]] : [],
        query: authQueryParam ? [[authQueryParam, credential]] : [],
      };
    // A value left over from another type is not sent.
    case 'none':
      return {};
  }
}

/** Fails when the connector has a credential that can no longer be decrypted. */
export function refuseUnreadCredential({
  id,
  name,
}: Pick<StoredApiIntegration, 'id' | 'name'>): void {
  // Callers go on after this returns, so it only guards and reports nothing.
  if (!apiIntegrationRepo.hasUnreadCredential(id)) return;
  throw new NonRetryableError(
    `The stored credential of connector "${name}" can no longer be read. Enter it again under Connectors → ${name}, then run again.`,
  );
}
