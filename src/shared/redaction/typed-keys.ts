import { SENSITIVE_NAME } from '#shared/redaction/known-secrets';

/** Stands where a key was, so that whoever gets the request finds what to fill in. */
const TO_FILL_IN = '[enter your own key]';

/** The headers or parameters of a request without the keys that somebody has typed into them. */
export const withoutTypedKeys = <Pair extends { readonly key: string; readonly value: string }>(
  pairs: readonly Pair[],
): Pair[] =>
  pairs.map((pair) =>
    // What a template or a form brings is no key of the author.
    pair.value && SENSITIVE_NAME.test(pair.key) && !pair.value.includes('{{')
      ? { ...pair, value: TO_FILL_IN }
      : pair,
  );
