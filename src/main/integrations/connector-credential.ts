import type { StoredApiIntegration } from '../database/repos/api-integration-repo';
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
  authType,
  authHeader,
  authQueryParam,
  authValue,
}: Pick<
  StoredApiIntegration,
  'id' | 'authType' | 'authHeader' | 'authQueryParam' | 'authValue'
>): Promise<RequestCredential> {
  if (authType === 'oauth2') return bearerCredential(await managedOAuthService.getAccessToken(id));
  const credential = authValue?.trim();
  if (!credential) return {};
  switch (authType) {
    case 'bearer':
      return bearerCredential(credential, authHeader || undefined);
    case 'basic':
      return basicCredential(...splitBasicCredentials(credential));
    case 'api-key':
      return {
        headers: authHeader ? [[authHeader, credential]] : [],
        query: authQueryParam ? [[authQueryParam, credential]] : [],
      };
    case 'none':
      return {};
  }
}
