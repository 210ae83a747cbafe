import type { StoredApiIntegration } from '../database/repos/api-integration-repo';
import { managedOAuthService } from '../integrations/managed-oauth-service';

type Pairs = readonly (readonly [name: string, value: string])[];

/** How a credential travels. Its names always count as secret: in logs, to models, on redirects. */
export interface RequestCredential {
  readonly headers?: Pairs;
  readonly query?: Pairs;
}

/** What a connector's own credential adds to each of its requests. */
export async function connectorCredential({
  id,
  authType,
  authHeader,
  authQueryParam,
  authValue,
}: StoredApiIntegration): Promise<RequestCredential> {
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

/** The word "Bearer" comes in front unless the token brings it. */
export function bearerCredential(token: string, header = 'authorization'): RequestCredential {
  return { headers: [[header, /^bearer /i.test(token) ? token : `Bearer ${token}`]] };
}

export function basicCredential(user: string, password: string): RequestCredential {
  const login = Buffer.from(`${user}:${password}`).toString('base64');
  return { headers: [['authorization', `Basic ${login}`]] };
}

/** The user name and the password of a stored login. The password may hold more colons. */
export function splitBasicCredentials(login: string): [user: string, password: string] {
  const colon = login.indexOf(':');
  return colon < 0 ? [login, ''] : [login.slice(0, colon), login.slice(colon + 1)];
}
