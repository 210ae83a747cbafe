/*
 * Adds to the schema of single fields the rules that compare one part of a manifest with another,
 * such as methods with permissions. Zod hands the parsed manifest to compareFields, which goes
 * through the base address, the operations with their pairs, and the sign-in, and adds each fault
 * with its path instead of throwing. The predicates for writes, tokens, paths and credential
 * headers are exported so that other code can judge by the same rules.
 */
import type { z } from 'zod';

import {
  type ApiParameterLocation,
  isApiParameterStyleForLocation,
} from '#shared/connectors/parameter-styles';
import { isPrivateOrLocalHost } from '#shared/network/hosts';
import type { ApiMethod } from '#shared/records/api-endpoint';

import {
  type ConnectorManifest,
  type ConnectorOperation,
  type ConnectorPair,
  manifestFieldsSchema,
} from './manifest-fields';

type Faults = z.core.$RefinementCtx;
type Place = PropertyKey[];

/**
 * A connector that strangers can install. All that is wrong with it is told at once: its parts are
 * compared as soon as each is of the right kind.
 */
export const connectorManifestSchema = manifestFieldsSchema.superRefine(compareFields, {
  // Decides whether the comparison runs after faults in single fields. It does when they are ones
  // that Zod marks as no obstacle, such as a name that is too long, or unknown keys. A field of
  // the wrong kind prevents it, as compareFields would read values that are not there.
  when: ({ issues }) =>
    issues.every((issue) => issue.continue === true || issue.code === 'unrecognized_keys'),
});

const READ_ONLY: ReadonlySet<ApiMethod> = new Set(['GET', 'HEAD', 'OPTIONS']);

/**
 * Whatever is not known to be read-only counts as writing, DELETE included.
 */
export const writesRemoteData = ({ method }: Pick<ConnectorOperation, 'method'>): boolean =>
  !READ_ONLY.has(method);

type SignIn = NonNullable<ConnectorManifest['auth']['oauth2']>;

/** Who takes part in a sign-in, each once. */
export function signInHosts({ authorizationUrl, tokenUrl, revocationUrl }: SignIn): string[] {
  // Without a revocation address the token address stands in for it, and the set removes the
  // repetition.
  const addresses = [authorizationUrl, tokenUrl, revocationUrl ?? tokenUrl];
  // An address that cannot be parsed adds no host. The order of first appearance is kept.
  return [...new Set(addresses.flatMap((address) => URL.parse(address)?.hostname ?? []))];
}

/** What is filled in when an operation runs. */
export const TEMPLATE_TOKEN = /\{\{([^}]*)\}\}/g;

/** A manifest comes from a stranger: it may not ask for secrets, in whatever way they are written. */
const ALLOWED_TOKEN = /^(?:input|(?:input|results)\.[^{]*)$/;

/** The tokens in a text that read something else than the step's input and earlier results. */
export const refusedTokensOf = (written: string): string[] =>
  [...written.matchAll(TEMPLATE_TOKEN)]
    .map(([, inner = '']) => inner.trim())
    .filter((token) => !ALLOWED_TOKEN.test(token));

/** Addresses are read without these characters. */
const DROPPED_FROM_ADDRESSES = /[\t\r\n]/g;

/** Leads to another host, or out of the base address. */
const LEADS_AWAY = /^(?!\/)|^[/\\]{2}|[/\\](?:\.|%2e){1,2}(?=[/\\?#]|$)/i;

/**
 * Removes tabs and line breaks first, as URL parsers do: "/api/.\t./admin" would otherwise pass
 * and be read as /api/../admin. The path must begin with a single slash and have no segment of one
 * or two dots, plain or as %2e. Backslashes count as slashes, since parsers treat them alike in
 * https addresses.
 */
export const leadsOutOfBase = (path: string): boolean =>
  LEADS_AWAY.test(path.replace(DROPPED_FROM_ADDRESSES, ''));

/**
 * Must be in lower case, because names are lowered before they are looked up.
 */
const CREDENTIAL_HEADERS: ReadonlySet<string> = new Set([
  'authorization',
  'cookie',
  'proxy-authorization',
  'x-api-key',
]);

/** Whether a header is one that the declared sign-in fills, and no operation. */
export const isCredentialHeader = (name: string): boolean =>
  CREDENTIAL_HEADERS.has(name.trim().toLowerCase());

function compareFields(manifest: ConnectorManifest, faults: Faults): void {
  const { baseUrl, permissions, operations, auth } = manifest;
  const base = URL.parse(baseUrl);
  // Without a readable base address nothing further is compared, neither the operations nor the
  // sign-in.
  if (!base) return;
  const report = reporter(faults);
  if (base.protocol !== 'https:') report(['baseUrl'], 'Connector baseUrl must use HTTPS.');
  if (isPrivateOrLocalHost(base.hostname)) {
    report(
      ['baseUrl'],
      'Published connectors may not target local, private, or cloud-metadata hosts.',
    );
  }
  if (base.username || base.password) {
    report(['baseUrl'], 'Connector baseUrl may not embed credentials.');
  }
  if (/^[^#]*\?/.test(baseUrl)) {
    // Operation paths are written behind it, and would become a part of the query.
    report(['baseUrl'], 'Connector baseUrl may not contain a query. Give it to the operations.');
  }
  // The parsed hostname is in lower case, so the declared hosts are lowered to match.
  if (!permissions.hosts.some((host) => host.toLowerCase() === base.hostname)) {
    report(
      ['permissions', 'hosts'],
      'Host permissions must explicitly include the baseUrl hostname.',
    );
  }

  const ids = new Set<string>();
  for (const [index, operation] of operations.entries()) {
    const place = ['operations', index];
    // The first operation with an id is accepted, and each later one with it is reported.
    if (ids.has(operation.id)) {
      report([...place, 'id'], `Duplicate operation id: ${operation.id}.`);
    }
    ids.add(operation.id);
    if (!permissions.methods.includes(operation.method)) {
      report([...place, 'method'], `${operation.method} is not declared in connector permissions.`);
    }
    validateOperation(operation, place, faults);
  }

  if (auth.type === 'api-key' && !auth.header && !auth.queryParam) {
    report(['auth'], 'API-key auth requires a header or queryParam name.');
  }
  // Having the type oauth2 without this block is no fault here.
  if (!auth.oauth2) return;
  const place = ['auth', 'oauth2'];
  // Does not end the comparison, so the addresses are looked at even when the block is out of
  // place.
  if (auth.type !== 'oauth2') {
    report(place, 'An oauth2 configuration block is only valid when auth.type is oauth2.');
  }
  const { authorizationUrl, tokenUrl, revocationUrl } = auth.oauth2;
  validateRemoteEndpointField(
    authorizationUrl,
    [...place, 'authorizationUrl'],
    'Authorization URL',
    faults,
  );
  validateRemoteEndpointField(tokenUrl, [...place, 'tokenUrl'], 'Token URL', faults);
  if (revocationUrl === undefined) return;
  validateRemoteEndpointField(revocationUrl, [...place, 'revocationUrl'], 'Revocation URL', faults);
}

/**
 * Binds the list of faults once, so that the rules below give just a path and a message.
 */
const reporter = (faults: Faults) => (path: Place, message: string) =>
  faults.addIssue({ code: 'custom', path, message });

function validateOperation(operation: ConnectorOperation, place: Place, faults: Faults): void {
  const { method, path, query, headers, bodyTemplate, pagination } = operation;
  // These two may be absent, and then count as empty.
  const { pathParameters = [], cookies = [] } = operation;
  const report = reporter(faults);
  if (leadsOutOfBase(path)) {
    report(
      [...place, 'path'],
      'Operation paths must be absolute-path references without traversal.',
    );
  }
  // Needs a test of its own, because leadsOutOfBase removes line breaks before it looks.
  if (/[\r\n]/.test(path)) {
    report([...place, 'path'], 'Operation paths may not contain line breaks.');
  }
  // DELETE counts as writing and may have a body. A template of white space is no body.
  if (!writesRemoteData(operation) && bodyTemplate.trim()) {
    report([...place, 'bodyTemplate'], `${method} operations may not declare a request body.`);
  }
  if (pagination && method !== 'GET') {
    report([...place, 'pagination'], 'Pagination is supported only for GET operations.');
  }
  // True when exactly one of the two is given: a pageSize of 5 without pageSizeParameter is
  // reported, while both or neither pass.
  if (
    pagination?.type === 'page' &&
    (pagination.pageSizeParameter === undefined) !== (pagination.pageSize === undefined)
  ) {
    report([...place, 'pagination'], 'pageSizeParameter and pageSize must be declared together.');
  }
  validatePairs(headers, [...place, 'headers'], faults, 'header');
  validatePairs(query, [...place, 'query'], faults, 'query');
  validatePairs(pathParameters, [...place, 'pathParameters'], faults, 'path');
  validatePairs(cookies, [...place, 'cookies'], faults, 'cookie');

  const values = [...query, ...headers, ...pathParameters, ...cookies].map(({ value }) => value);
  // Tokens are looked for in the text as it is written, before anything is filled in.
  for (const written of [path, bodyTemplate, ...values]) {
    for (const token of refusedTokensOf(written)) {
      report(
        place,
        `Template token "${token}" is not allowed. Connectors may read only input.* and results.*.`,
      );
    }
  }
}

function validatePairs(
  pairs: readonly ConnectorPair[],
  path: Place,
  faults: Faults,
  location: ApiParameterLocation,
): void {
  const report = reporter(faults);
  // New for each list, so a query parameter and a header may both be called page.
  const keys = new Set<string>();
  for (const [index, { key, value, style, allowReserved }] of pairs.entries()) {
    const place = [...path, index];
    // Case is ignored in all four places, not just for headers: Page and page in one query are
    // duplicates.
    const name = key.toLowerCase();
    if (keys.has(name)) report([...place, 'key'], `Duplicate ${location} key: ${key}.`);
    keys.add(name);
    // A header's value is tested with its key, since a line break there could begin another
    // header. In other places only the key is tested.
    if (/[\r\n]/.test(location === 'header' ? key + value : key)) {
      report(place, 'Connector keys and header values may not contain line breaks.');
    }
    if (location === 'header' && isCredentialHeader(name)) {
      report(
        [...place, 'key'],
        `Credential header ${key} must be configured through the connector auth declaration.`,
      );
    }
    // A pair without a style passes. The locations decide the rest: deepObject is accepted in a
    // query, and form is refused in a header.
    if (style && !isApiParameterStyleForLocation(style, location)) {
      report([...place, 'style'], `Style "${style}" is not valid for a ${location} parameter.`);
    }
    if (allowReserved && location !== 'query') {
      report([...place, 'allowReserved'], 'allowReserved is valid only for query parameters.');
    }
  }
}

/** Users sign in at these addresses, and tokens go there. */
function validateRemoteEndpointField(
  value: string,
  path: Place,
  label: string,
  faults: Faults,
): void {
  const report = (reason: string) => reporter(faults)(path, `${label} ${reason}`);
  const url = URL.parse(value);
  if (!url) return report('must be a valid URL.');
  if (url.protocol !== 'https:') report('must use HTTPS.');
  if (url.username || url.password) report('may not embed credentials.');
  if (url.hash) report('may not contain a URL fragment.');
  if (isPrivateOrLocalHost(url.hostname)) {
    report('may not target a local, private, or cloud-metadata host.');
  }
}
