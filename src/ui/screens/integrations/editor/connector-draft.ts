import type { InputOf } from '#shared/commands/commands';
import type { ApiEndpoint, ApiParameter } from '#shared/records/api-endpoint';
import type { ApiAuthType, ApiIntegration, ApiSourceType } from '#shared/records/integration';

export type ConnectorInput = InputOf<'integrations:upsert'>;

/** An endpoint as its editor changes it. */
export type DraftEndpoint = ConnectorInput['endpoints'][number] & {
  headers: DraftPair[];
  params: DraftPair[];
};

/** A header or a parameter. */
export type DraftPair = NonNullable<ConnectorInput['headers']>[number];

/** A connector as its editor changes it. What signs it in is typed beside it, and never kept. */
export interface ConnectorDraft {
  name: string;
  category: string;
  description: string;
  baseUrl: string;
  enabled: boolean;
  authType: ApiAuthType;
  authHeader: string;
  authQueryParam: string;
  headers: DraftPair[];
  sourceType: ApiSourceType;
  sourceUri: string | null;
  allowInsecureTls: boolean;
  endpoints: DraftEndpoint[];
}

export function draftOf(integration: ApiIntegration): ConnectorDraft {
  const { name, category, description, baseUrl, enabled, authType, sourceType } = integration;
  const { authHeader, authQueryParam, headers, sourceUri, allowInsecureTls } = integration;
  return {
    name,
    category,
    description,
    baseUrl,
    enabled,
    authType,
    authHeader: authHeader ?? '',
    authQueryParam: authQueryParam ?? '',
    headers: pairsOf(headers),
    sourceType,
    sourceUri,
    allowInsecureTls,
    endpoints: integration.endpoints.map(draftEndpointOf),
  };
}

export function draftEndpointOf(endpoint: ApiEndpoint): DraftEndpoint {
  const { headers, params, pathParameters, cookies, ...others } = endpoint;
  return {
    ...others,
    headers: pairsOf(headers),
    params: pairsOf(params),
    pathParameters: pairsOf(pathParameters),
    cookies: pairsOf(cookies),
  };
}

const pairsOf = (pairs: readonly ApiParameter[] = []): DraftPair[] =>
  pairs.map((pair) => ({ ...pair }));

export const blankDraft = (category: string): ConnectorDraft => ({
  name: '',
  category,
  description: '',
  baseUrl: '',
  enabled: true,
  authType: 'none',
  authHeader: '',
  authQueryParam: '',
  headers: [],
  sourceType: 'manual',
  sourceUri: null,
  allowInsecureTls: false,
  endpoints: [newEndpoint([])],
});

/** Its id is one that none of the others has. */
export function newEndpoint(others: readonly { readonly id: string }[]): DraftEndpoint {
  return {
    id: freeId('endpoint', new Set(others.map(({ id }) => id))),
    name: 'New endpoint',
    method: 'GET',
    path: '/',
    description: '',
    headers: [],
    params: [],
    bodyTemplate: '',
  };
}

/** Nobody has written anything into it. */
export function isUntouched(endpoint: DraftEndpoint): boolean {
  const { headers, params } = endpoint;
  const isBlank = headers.length + params.length === 0 && !endpoint.bodyTemplate;
  return isBlank && endpoint.name === 'New endpoint' && endpoint.path === '/';
}

/** Endpoints to add to others. An id that is taken gives way to a fresh one. */
export function withFreshIds(
  added: readonly ApiEndpoint[],
  others: readonly { readonly id: string }[],
): DraftEndpoint[] {
  const taken = new Set(others.map(({ id }) => id));
  return added.map((endpoint) => {
    const id = endpoint.id && !taken.has(endpoint.id) ? endpoint.id : freeId('endpoint', taken);
    taken.add(id);
    return { ...draftEndpointOf(endpoint), id };
  });
}

function freeId(name: string, taken: ReadonlySet<string>): string {
  let number = taken.size + 1;
  while (taken.has(`${name}-${number}`)) number++;
  return `${name}-${number}`;
}

/** What the user typed to sign the connector in, and what is to become of what is stored. */
export interface TypedCredential {
  /** A token or a key. */
  readonly value: string;
  readonly username: string;
  readonly password: string;
  readonly removeStored: boolean;
}

export const NO_CREDENTIAL: TypedCredential = {
  value: '',
  username: '',
  password: '',
  removeStored: false,
};

/** What is sent to store or to test the draft. Fails with a sentence when half of a login is missing. */
export function requestOf(
  draft: ConnectorDraft,
  id: string | undefined,
  typed: TypedCredential,
  hasStored: boolean,
): ConnectorInput {
  const request = { ...draft, ...(id && { id }), authValue: '' };
  if (typed.removeStored) return { ...request, clearCredential: true };
  if (draft.authType === 'bearer' || draft.authType === 'api-key') {
    return { ...request, authValue: typed.value };
  }
  if (draft.authType !== 'basic') return request;
  return {
    ...request,
    authHeader: 'Authorization',
    authQueryParam: null,
    authValue: loginOf(typed, hasStored),
  };
}

/** Empty to keep the stored one. */
function loginOf({ username, password }: TypedCredential, hasStored: boolean): string {
  const user = username.trim();
  if (hasStored && !user && !password) return '';
  if (hasStored && (!user || !password)) {
    throw new Error(
      'Enter both the username and the password to replace the saved ones, or leave both blank to keep them.',
    );
  }
  if (!user) throw new Error('Enter the Basic Auth username.');
  if (!password) throw new Error('Enter the Basic Auth password.');
  return `${user}:${password}`;
}
