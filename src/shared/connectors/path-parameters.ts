import { NonRetryableError } from '#shared/errors';

/** The ways in which the path of an endpoint names a variable. */
const FORMS = [
  /\{\{\s*input\.(?:params\.)?([\w.-]+)\s*\}\}/g,
  /\$\{([\w.-]+)\}/g,
  /(?<![{$])\{\s*([\w.-]+)\s*\}(?!\})/g,
  /(?<=^|\/):([\w.-]+)(?=[/?#]|$)/g,
];
const ANY_FORM = new RegExp(FORMS.map(({ source }) => source).join('|'), 'g');

/** Each variable once: by the way in which it is written, then by its place in the path. */
export function pathParametersOf(path: string): string[] {
  const names = FORMS.flatMap((form) => Array.from(path.matchAll(form), ([, name = '']) => name));
  return [...new Set(names)];
}

/**
 * Fills in every variable of a path. The values come encoded. They cannot lead to another endpoint:
 * a segment that means "here" or "one up" is refused, however it is written.
 */
export function fillPathParameters(path: string, encodedValue: (name: string) => string): string {
  let filled = false;
  const result = path.replace(ANY_FORM, (_match, ...groups: unknown[]) => {
    filled = true;
    const name = groups.slice(0, FORMS.length).find((group) => group !== undefined);
    return encodedValue(String(name));
  });
  const [place = ''] = result.split(/[?#]/, 1);
  const leadsAway = place.split(/[/\\]/).find((part) => /^(?:\.|%2e){1,2}$/i.test(part));
  if (!filled || leadsAway === undefined) return result;
  throw new NonRetryableError(
    `A value in the path of an endpoint may not be "${leadsAway}": it would lead to another address.`,
  );
}
