/**
 * Changes to the query of an address that leave all other pairs as they are written.
 * `URLSearchParams` writes the whole query anew, and some APIs take "a,b" and not "a%2Cb".
 */

/** Gives a parameter one value: at its first place, or else at the end. */
export function setQueryParameter(url: URL, name: string, value: string): void {
  const pairs = pairsOf(url);
  const place = pairs.findIndex((pair) => nameOf(pair) === name);
  const written = new URLSearchParams([[name, value]]).toString();
  const others = (part: readonly string[]) => part.filter((pair) => nameOf(pair) !== name);
  url.search = (
    place < 0
      ? [...pairs, written]
      : [...pairs.slice(0, place), written, ...others(pairs.slice(place + 1))]
  ).join('&');
}

/** Adds a pair at the end. With `allowReserved`, signs such as "/" and "," stay as they are. */
export function appendQueryPair(
  url: URL,
  name: string,
  value: string,
  allowReserved = false,
): void {
  const written = allowReserved
    ? `${encodeURIComponent(name)}=${withReservedSigns(value)}`
    : new URLSearchParams([[name, value]]).toString();
  url.search = [...pairsOf(url), written].join('&');
}

export function removeQueryParameter(url: URL, name: string): void {
  const pairs = pairsOf(url);
  const kept = pairs.filter((pair) => nameOf(pair) !== name);
  if (kept.length < pairs.length) url.search = kept.join('&');
}

const pairsOf = ({ search }: URL): string[] => search.slice(1).split('&').filter(Boolean);

const nameOf = (pair: string): string | undefined => new URLSearchParams(pair).keys().next().value;

const withReservedSigns = (value: string): string =>
  encodeURIComponent(value).replace(/%(?:2F|3A|3F|5B|5D|40|24|2B|2C|3B)/g, decodeURIComponent);
