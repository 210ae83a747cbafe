import { withoutHarmlessWords } from '../redaction/harmless-names';
import type { ApiEndpoint, ApiParameter } from '../records/api-endpoint';

const PLACEHOLDER = '[configure in target environment]';
const SECRET_NAME = /authorization|api[-_ ]?key|token|secret|cookie|password/i;
const SECRET_REFERENCE = /\{\{\s*secrets\./;

/** Where a list goes on, and how long an answer may be, are no secrets. */
const isSecretName = (name: string): boolean =>
  SECRET_NAME.test(withoutHarmlessWords(name).replace(/(?:page|max)[ _-]?tokens?/i, ''));

/** What of a connector's definition may hold keys that somebody typed in. */
export interface RequestParts {
  readonly headers: readonly ApiParameter[];
  readonly endpoints: readonly ApiEndpoint[];
}

/** The lists of an endpoint that a placeholder may stand in. */
const LISTS = ['headers', 'params', 'pathParameters', 'cookies'] as const;

/** The same with a placeholder for each secret, and whether there was any. */
export function withoutSecretValues({ headers, endpoints }: RequestParts) {
  let hadSecrets = false;
  const clean = (
    pairs: readonly ApiParameter[],
    isSecret = ({ key }: ApiParameter) => isSecretName(key),
  ): ApiParameter[] =>
    pairs.map((pair) => {
      if (!pair.value || !isSecret(pair) || SECRET_REFERENCE.test(pair.value)) return pair;
      hadSecrets = true;
      return { ...pair, value: PLACEHOLDER };
    });
  const cleaned = {
    headers: clean(headers),
    endpoints: endpoints.map((endpoint) => {
      const { headers, params, pathParameters, cookies } = endpoint;
      return {
        ...endpoint,
        ...(headers && { headers: clean(headers) }),
        ...(params && { params: clean(params) }),
        ...(pathParameters && { pathParameters: clean(pathParameters) }),
        // Any cookie can be that of a session.
        ...(cookies && { cookies: clean(cookies, ({ value }) => value !== '') }),
      };
    }),
  };
  return { ...cleaned, hadSecrets };
}

/** Puts the secrets of `own` back where placeholders stand in another version of the same parts. */
export function withSecretValues({ headers, endpoints }: RequestParts, own: RequestParts) {
  const fill = (pairs: readonly ApiParameter[], ownPairs: readonly ApiParameter[] = []) =>
    pairs.map((pair) => {
      if (pair.value !== PLACEHOLDER) return pair;
      const value = ownPairs.find(({ key }) => key === pair.key)?.value;
      return value === undefined ? pair : { ...pair, value };
    });
  return {
    headers: fill(headers, own.headers),
    endpoints: endpoints.map((endpoint) => {
      // An endpoint can have an address of its own, which got the secrets that stand in it.
      const same = own.endpoints.find(
        ({ id, path }) => id === endpoint.id && path === endpoint.path,
      );
      const filled = LISTS.flatMap((name) => {
        const pairs = endpoint[name];
        return pairs ? [[name, fill(pairs, same?.[name])] as const] : [];
      });
      return { ...endpoint, ...Object.fromEntries(filled) };
    }),
  };
}
