/*
 * Puts a credential on an outgoing request by changing the given URL and headers in place; nothing
 * is returned. The authentication of the call decides the path: "inherit", which is also the
 * default, leads to the connector's stored credential, and another type is looked up in a table of
 * writers. Before such a writer runs, the places of the connector's own credential are cleared.
 * Failures are thrown, and an unknown type is refused before the first change.
 */
import { NonRetryableError } from '#shared/errors';

import type { StoredApiIntegration } from '../../database/repos/api-integration-repo';
import { assertBasicCredentials, basicCredential, bearerCredential } from '../../http/credentials';
import { removeQueryParameter, setQueryParameter } from '../../http/query-pairs';
import { connectorCredential } from '../connector-credential';
import {
  assertRuntimeHeaderName,
  type DynamicAuthentication,
  setRuntimeHeader,
} from './runtime-request';

export type Authentication = Pick<
  StoredApiIntegration,
  'id' | 'name' | 'authType' | 'authHeader' | 'authQueryParam' | 'authValue'
>;

/**
 * Both members are changed in place; readonly only keeps the references from being swapped.
 */
interface Target {
  readonly url: URL;
  readonly headers: Headers;
}

/** Signs a request in with the connector's own credential. */
export async function applyConnectorCredential(
  { url, headers }: Target,
  connector: Authentication,
): Promise<void> {
  const { authType, authValue } = connector;
  // A blank or absent value skips this check and goes on to connectorCredential as it is.
  if (authType === 'basic' && authValue?.trim()) assertBasicCredentials(authValue.trim());
  // A connector that sets the header itself has its reasons.
  if (authType === 'bearer' && headers.has('authorization')) return;
  const credential = await connectorCredential(connector);
  for (const [name, value] of credential.query ?? []) setQueryParameter(url, name, value);
  for (const [name, value] of credential.headers ?? []) setCredentialHeader(headers, name, value);
}

/** Signs a request in with the credential of this one call, or else with the connector's own. */
export async function applyRuntimeAuthentication(
  target: Target,
  connector: Authentication,
  authentication: DynamicAuthentication = {},
): Promise<void> {
  const { type = 'inherit' } = authentication;
  if (type === 'inherit') return applyConnectorCredential(target, connector);
  // Object.hasOwn keeps inherited names out: a type of "toString" would otherwise find a function
  // of Object.prototype and call it as a writer.
  const apply = Object.hasOwn(DYNAMIC, type) ? DYNAMIC[type] : undefined;
  if (!apply) throw new NonRetryableError('Dynamic authentication has an unsupported type.');

  const { url, headers } = target;
  const { authType, authHeader, authQueryParam } = connector;
  // Clearing comes before apply, which may write to the same header, and keeps the connector's
  // credential from travelling beside that of the call. With "none" the clearing is all that
  // happens.
  if (authHeader) headers.delete(authHeader);
  if (['bearer', 'basic', 'oauth2'].includes(authType)) headers.delete('authorization');
  if (authQueryParam) removeQueryParameter(url, authQueryParam);
  apply(target, authentication);
}

type Apply = (target: Target, authentication: DynamicAuthentication) => void;

const DYNAMIC: Readonly<Record<string, Apply>> = {
  none() {},
  bearer({ headers }, { token, header }) {
    requireAll([token], 'Dynamic bearer authentication requires a token.');
    // A blank header counts as none: "  " becomes "authorization", and " X-Token " becomes
    // "X-Token".
    const place = header?.trim() || 'authorization';
    assertRuntimeHeaderName(place);
    for (const [name, value] of bearerCredential(token ?? '', place).headers ?? []) {
      setRuntimeHeader(headers, name, value);
    }
  },
  'api-key'({ url, headers }, { in: place, name = '', value = '' }) {
    requireAll([name, value], 'Dynamic API-key authentication requires a name and value.');
    if (place === 'query') setQueryParameter(url, name, value);
    else if (place === 'header') setRuntimeHeader(headers, name, value);
    else {
      throw new NonRetryableError('Dynamic API-key authentication must use "header" or "query".');
    }
  },
  basic({ headers }, { username = '', password = '' }) {
    // Looks for empty text without trimming, unlike requireAll, so a password made of spaces
    // passes this check.
    if (!username || !password) {
      throw new NonRetryableError('Dynamic basic authentication requires a username and password.');
    }
    for (const [name, value] of basicCredential(username, password).headers ?? []) {
      setRuntimeHeader(headers, name, value);
    }
  },
  header({ headers }, { name = '', value = '' }) {
    requireAll([name, value], 'Dynamic header authentication requires a name and value.');
    setRuntimeHeader(headers, name, value);
  },
};

/**
 * Blank text counts as missing: ['X-Key', '  '] fails just as ['X-Key', undefined] does.
 */
function requireAll(texts: readonly (string | undefined)[], failure: string): void {
  if (!texts.every((text) => text?.trim())) throw new NonRetryableError(failure);
}

/**
 * Headers.set replaces an earlier value of that name and throws for a name or value it cannot
 * hold.
 */
function setCredentialHeader(headers: Headers, name: string, value: string): void {
  try {
    headers.set(name, value);
  } catch {
    // The platform's own message would quote the credential.
    throw new NonRetryableError(
      'The credential of this connector holds characters that cannot be sent, such as a line break. Enter it again.',
    );
  }
}
