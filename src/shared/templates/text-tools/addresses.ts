/*
 * Picks one part out of a web address. The address is parsed first and throws if that fails; then
 * the trimmed, lower-cased name selects a function from a table, which gets the parsed address.
 */
import { unsafeVariableKeys } from '#shared/workflow/result-key';

/** The parts of a web address by the names that templates use. Any other name is the whole. */
const PARTS = new Map<string, (url: URL) => string>([
  ['protocol', (url) => url.protocol.slice(0, -1)],
  ['host', (url) => url.host],
  ['hostname', (url) => url.hostname],
  ['port', (url) => url.port],
  ['pathname', (url) => url.pathname],
  ['search', (url) => url.search],
  ['hash', (url) => url.hash.slice(1)],
  ['origin', (url) => url.origin],
  [
    'params',
    (url) => {
      // Of a name that occurs twice the last value stays: `a=1&a=2` gives "2" here, while
      // `param:a` gives "1".
      const params = [...url.searchParams].filter(([name]) => !unsafeVariableKeys.has(name));
      return JSON.stringify(Object.fromEntries(params), null, 2);
    },
  ],
]);

export function parseUrlComponent(address: string, component: string): string {
  const url = URL.parse(address.trim());
  if (!url) {
    throw new Error('Invalid URL. Include the protocol, e.g. https://example.com/path?name=value');
  }
  const part = component.trim().toLowerCase();
  if (part.startsWith('param:')) return url.searchParams.get(part.slice(6)) ?? '';
  return PARTS.get(part)?.(url) ?? url.href;
}
