/*
 * Merges three states of a connector: the version brought earlier, the installed one and the new
 * one. Where the installed value differs from the brought one it is the user's and wins; otherwise
 * the new version's is used. Endpoints are matched by id, then merged field by field, their
 * headers and parameters key by key. The base URL is settled first, because a move elsewhere
 * decides whether headers and keys are carried along.
 */
import { movesElsewhere } from '#shared/connectors/moves-elsewhere';
import { normalizeEndpoints } from '#shared/connectors/normalize-endpoints';
import { withoutSecretValues } from '#shared/connectors/secret-values';
import type { ApiEndpoint, ApiParameter } from '#shared/records/api-endpoint';

import type { StoredApiIntegration } from '../../database/repos/api-integration-repo';
import type { ApiIntegrationChange } from '../records/integration-change';

/**
 * A new version of a connector, with all that its user has made of the installed one: what differs
 * from the `brought` version is theirs. Headers and keys that were typed in stay at their address.
 */
export function keepOwnParts(
  version: ApiIntegrationChange,
  installed: StoredApiIntegration,
  brought: ApiIntegrationChange | undefined,
): ApiIntegrationChange {
  const own = <Name extends 'name' | 'category' | 'description' | 'baseUrl' | 'enabled'>(
    name: Name,
  ) => (brought && brought[name] !== installed[name] ? installed[name] : version[name]);
  const baseUrl = own('baseUrl') ?? version.baseUrl;
  const stays = !movesElsewhere(installed.baseUrl, baseUrl);

  const before = endpointsById(normalizeEndpoints(brought?.endpoints ?? []));
  const mine = endpointsById(installed.endpoints);
  const next = endpointsById(normalizeEndpoints(version.endpoints));
  // Ids in neither the brought nor the new version are the user's own. An endpoint that the new
  // version dropped is still in `before`, so it goes, even when the user had edited it.
  const added = installed.endpoints.filter(({ id }) => !before.has(id) && !next.has(id));
  // An id that was brought but is no longer installed was deleted by the user and stays out; an id
  // that was never brought is new and comes in.
  const wanted = [...next.values()].filter(({ id }) => mine.has(id) || !before.has(id));
  return {
    ...version,
    ...(brought &&
      SIGN_IN.some((name) => brought[name] !== installed[name]) &&
      signInOf(installed)),
    allowInsecureTls: stays && installed.allowInsecureTls,
    name: own('name') ?? version.name,
    category: own('category'),
    description: own('description'),
    enabled: own('enabled'),
    baseUrl,
    headers: stays ? keepPairs(version.headers, installed.headers, brought?.headers) : [],
    endpoints: [
      ...wanted.map((endpoint) =>
        stays ? keepChanges(endpoint, mine.get(endpoint.id), before.get(endpoint.id)) : endpoint,
      ),
      ...(stays ? added : added.map(withoutKeys)),
    ],
  };
}

/**
 * These travel together: one difference keeps all three from the installed connector, so a type is
 * not mixed with the other side's header name.
 */
const SIGN_IN = ['authType', 'authHeader', 'authQueryParam'] as const;

const signInOf = ({ authType, authHeader, authQueryParam }: StoredApiIntegration) => ({
  authType,
  authHeader,
  authQueryParam,
});

const endpointsById = (endpoints: readonly ApiEndpoint[]) =>
  new Map(endpoints.map((endpoint) => [endpoint.id, endpoint]));

const PAIRS = ['headers', 'params', 'pathParameters', 'cookies'] as const;
const isPairs = (name: string) => PAIRS.some((each) => each === name);

function keepChanges(
  endpoint: ApiEndpoint,
  mine: ApiEndpoint | undefined,
  before: ApiEndpoint | undefined,
): ApiEndpoint {
  if (!mine || !before) return endpoint;
  const brought = new Map<string, unknown>(Object.entries(before));
  const changed = Object.entries(mine).filter(
    ([name, value]) =>
      !isPairs(name) && JSON.stringify(value) !== JSON.stringify(brought.get(name)),
  );
  const pairs = PAIRS.map(
    (name) => [name, keepPairs(endpoint[name], mine[name], before[name])] as const,
  );
  return { ...endpoint, ...Object.fromEntries(changed), ...Object.fromEntries(pairs) };
}

/** The pairs with what the user has changed, added and removed. */
function keepPairs(
  pairs: readonly ApiParameter[] = [],
  mine: readonly ApiParameter[] = [],
  before: readonly ApiParameter[] = [],
): ApiParameter[] {
  const valueIn = (list: readonly ApiParameter[], name: string) =>
    list.find(({ key }) => key === name)?.value;
  const kept = pairs.flatMap((pair) => {
    const [value, brought] = [valueIn(mine, pair.key), valueIn(before, pair.key)];
    // The user's list lacks this key: if it was brought, the user removed it and it stays out; if
    // not, it is new.
    if (value === undefined) return brought === undefined ? pair : [];
    // With "a" brought and "c" new, an installed "b" stays "b", while an installed "a" becomes
    // "c".
    return value === brought ? pair : { ...pair, value };
  });
  const known = new Set([...pairs, ...before].map(({ key }) => key));
  return [...kept, ...mine.filter(({ key }) => !known.has(key))];
}

/** An endpoint with an address of its own stays where it was. */
function withoutKeys(endpoint: ApiEndpoint): ApiEndpoint {
  // A full URL does not depend on the base URL, so its keys still go to the same place.
  if (/^https?:/i.test(endpoint.path)) return endpoint;
  const bare = { ...endpoint, headers: [] };
  return withoutSecretValues({ headers: [], endpoints: [bare] }).endpoints[0] ?? bare;
}
