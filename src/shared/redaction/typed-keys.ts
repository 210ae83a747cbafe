import { SENSITIVE_NAME } from '#shared/redaction/known-secrets';
import { isRecord } from '#shared/workflow/json-value';

/** Stands where a key was, so that whoever gets the request finds what to fill in. */
const TO_FILL_IN = '[enter your own key]';

/** What these end with says something about a key. */
const ABOUT_KEYS =
  /(?:type|name|field|header|prefix|limit|count|(?:token|authorization).?ur[il])$/i;

/** Whether values under the name are nobody's business, and not only about such. */
export const isKeyName = (name: string): boolean =>
  SENSITIVE_NAME.test(name) && !ABOUT_KEYS.test(name);

/** What a template or a form brings is no key of the author. */
export const isTyped = (value: string): boolean => value !== '' && !value.includes('{{');

/** The headers or parameters of a request without the keys that somebody has typed into them. */
export const withoutTypedKeys = <Pair extends { readonly key: string; readonly value: string }>(
  pairs: readonly Pair[],
): Pair[] =>
  pairs.map((pair) =>
    isKeyName(pair.key) && isTyped(pair.value) ? { ...pair, value: TO_FILL_IN } : pair,
  );

const PARAMETER = /((?:^|[?&])([^=&?#\s"'{}]{1,80})=)(\[enter your own key\]|[^&#\s"'<>]+)/g;
const MEMBER = /("([^"\\]{1,80})"\s*:\s*")((?:[^"\\]|\\.)+)(?=")/g;

/**
 * Settings without the keys that somebody has typed into them: by the names of members, of parameters
 * in addresses, and of members in texts that hold JSON.
 */
export function withoutKeysIn(value: unknown, name = '', isLogin = false): unknown {
  const signsIn = isLogin || name === 'authentication';
  const isKey = (key: string) => isKeyName(key) || (signsIn && /^value$/i.test(key));
  if (typeof value === 'string') {
    if (isKey(name) && isTyped(value)) return TO_FILL_IN;
    const clean = (all: string, start: string, key: string, given: string) =>
      isKey(key) && isTyped(given) ? start + TO_FILL_IN : all;
    return value.replace(PARAMETER, clean).replace(MEMBER, clean);
  }
  if (Array.isArray(value)) return value.map((item) => withoutKeysIn(item, '', signsIn));
  if (!isRecord(value)) return value;
  const { key = value['name'], value: given } = value;
  const isPair = typeof key === 'string' && typeof given === 'string';
  if (isPair && isKeyName(key) && isTyped(given)) return { ...value, value: TO_FILL_IN };
  return Object.fromEntries(
    Object.entries(value).map(([member, held]) => [member, withoutKeysIn(held, member, signsIn)]),
  );
}

/** The names of the keys that were taken out, each once. */
export function removedKeys(json: string): string[] {
  const names = new Set<string>();
  JSON.parse(json, function (this: Readonly<Record<string, unknown>>, member, value: unknown) {
    if (typeof value !== 'string' || !value.includes(TO_FILL_IN)) return value;
    const inText = [PARAMETER, MEMBER].flatMap((pattern) =>
      Array.from(value.matchAll(pattern), ([, , name = '', given = '']) => [name, given] as const),
    );
    const { key = this['name'] } = this;
    const own = member === 'value' && typeof key === 'string' ? key : member;
    for (const [name, given] of [[own, value] as const, ...inText]) {
      if (given === TO_FILL_IN) names.add(name === 'value' ? 'authentication' : name);
    }
    return value;
  });
  return [...names];
}
