import { withoutHarmlessWords } from '../redaction/harmless-names';
import { isSealed } from '../redaction/sealed';
import type { ApiEndpoint, ApiParameter } from '../records/api-endpoint';

const PLACEHOLDER = '[configure in target environment]';
const SECRET_NAME = /authorization|api[-_ ]?key|token|secret|cookie|password/i;
const SECRET_REFERENCE = /\{\{\s*secrets\./;

const isSecretName = (name: string): boolean => SECRET_NAME.test(withoutHarmlessWords(name));

/** What of a connector's definition may hold keys that somebody typed in. */
export interface RequestParts {
  readonly headers: readonly ApiParameter[];
  readonly endpoints: readonly ApiEndpoint[];
}

/** The lists of an endpoint that a placeholder may stand in. */
const LISTS = ['headers', 'params', 'pathParameters', 'cookies'] as const;

/** Whether a header or a parameter holds a key that somebody typed in. */
export const isTypedSecret = ({ key, value }: Pick<ApiParameter, 'key' | 'value'>): boolean =>
  isSecretName(key) && !SECRET_REFERENCE.test(value);

/** The same with another value for each secret, or for `every` value. */
export function changeSecretValues(
  { headers, endpoints }: RequestParts,
  change: (value: string) => string,
  every = false,
): RequestParts {
  const clean = (pairs: readonly ApiParameter[], isSecret = isTypedSecret): ApiParameter[] =>
    pairs.map((pair) =>
      pair.value && (every || isSecret(pair)) ? { ...pair, value: change(pair.value) } : pair,
    );
  return {
    headers: clean(headers),
    endpoints: endpoints.map((endpoint) => {
      const { headers, params, pathParameters, cookies } = endpoint;
      return {
        ...endpoint,
        ...(headers && { headers: clean(headers) }),
        ...(params && { params: clean(params) }),
        ...(pathParameters && { pathParameters: clean(pathParameters) }),
        // Any cookie can be that of a session.
        ...(cookies && {
          cookies: clean(cookies, ({ value }) => !SECRET_REFERENCE.test(value)),
        }),
      };
    }),
  };
}

/** The same with a placeholder for each secret, and whether there was any. */
export function withoutSecretValues(parts: RequestParts) {
  let hadSecrets = false;
  // What counts as a secret may change: one that was sealed is one all the same.
  const readable = changeSecretValues(
    parts,
    (value) => (isSealed(value) ? PLACEHOLDER : value),
    true,
  );
  const cleaned = changeSecretValues(readable, () => {
    hadSecrets = true;
    return PLACEHOLDER;
  });
  return { ...cleaned, hadSecrets };
}

/** Whether a secret was entered, and not only asked for. */
export const isEntered = (value: string): boolean => value !== PLACEHOLDER;

/** What windows show in place of a secret. */
const HIDDEN = '••••••••';

export const hideValue = (value: string): string => (isEntered(value) ? HIDDEN : value);

/** Whether a value came back from a window as it was shown there. */
export const isHiddenValue = (value: string): boolean => value.includes(HIDDEN);

/** What the user reads when the stored secret may not go where the change would send it. */
export const askAgainFor = (name: string): string =>
  `Enter the value of "${name}" again. The stored one belongs elsewhere.`;

export const hiddenPair = ({ headers, endpoints }: RequestParts): ApiParameter | undefined =>
  [
    ...headers,
    ...endpoints.flatMap((endpoint) => LISTS.flatMap((name) => endpoint[name] ?? [])),
  ].find(({ value }) => isHiddenValue(value));

/** Puts the secrets of `own` back where placeholders stand in another version of the same parts. */
export function withSecretValues(
  { headers, endpoints }: RequestParts,
  own: RequestParts,
  isPlaceholder: (value: string) => boolean = (value) => value === PLACEHOLDER,
) {
  const fill = (pairs: readonly ApiParameter[], ownPairs: readonly ApiParameter[] = []) =>
    pairs.map((pair) => {
      if (!isPlaceholder(pair.value)) return pair;
      const value = ownPairs.find(({ key }) => key === pair.key)?.value;
      return value === undefined ? pair : { ...pair, value };
    });
  return {
    headers: fill(headers, own.headers),
    endpoints: endpoints.map((endpoint) => {
      // An endpoint can have an address of its own, which got the secrets that stand in it.
      const same = own.endpoints.find(
        ({ id, path }) =>
          id === endpoint.id &&
          (path === endpoint.path || (isRelative(path) && isRelative(endpoint.path))),
      );
      const filled = LISTS.flatMap((name) => {
        const pairs = endpoint[name];
        return pairs ? [[name, fill(pairs, same?.[name])] as const] : [];
      });
      return { ...endpoint, ...Object.fromEntries(filled) };
    }),
  };
}

/** It leads to where the connector itself is. */
const isRelative = (path: string): boolean => /^\/(?![/\\])/.test(path);
