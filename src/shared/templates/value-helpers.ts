/*
 * Holds helpers that return text whatever the type of their input. Comparisons all go through
 * `args.compare` and come out as words such as "true", so a condition that uses one has to treat
 * the word "false" as no.
 */
import { diagramToMarkdown } from '#shared/templates/diagram-markdown';
import type { Helper } from '#shared/templates/helper-arguments';
import { urlEncode } from '#shared/templates/text-tools/encodings';
import { plainText } from '#shared/workflow/json-value';

/** The helpers for values of a run that always give a text: comparisons, parts, diagrams. */

const comparison =
  (operator: string): Helper =>
  (args) =>
    String(args.compare(operator));

export const VALUE_HELPERS = {
  /** Keeps a text inside its cell of a Markdown table. */
  escapeNewlines: (args) =>
    args
      .wholeText()
      .replace(/\r\n|\r|\n/g, '<br>')
      .replaceAll('|', '&#124;'),
  encodeURIComponent: (args) => urlEncode(args.wholeText()),
  // A list is cut by elements and returned as JSON, anything else by the characters of its text.
  slice: (args) => {
    const value = args.value(0);
    // Without an end the cut runs to the last element, and negative numbers count from the end.
    const range = [args.integer(1) ?? 0, args.integer(2)] as const;
    return Array.isArray(value)
      ? JSON.stringify(value.slice(...range))
      : plainText(value).slice(...range);
  },
  replace: (args) => {
    const [text, old, replacement] = [args.text(0), args.literal(1), args.rest(2) ?? ''];
    // An empty search text would match between all characters, so it changes nothing. The
    // replacement is a function because `replaceAll` would otherwise interpret marks such as `$&`
    // in it.
    return old ? text.replaceAll(old, () => replacement) : text;
  },

  gte: comparison('gte'),
  gt: comparison('gt'),
  lte: comparison('lte'),
  lt: comparison('lt'),
  eq: comparison('eq'),
  neq: comparison('neq'),
  and: comparison('and'),
  or: comparison('or'),
  not: comparison('not'),

  diagramToMarkdown: (args) => diagramToMarkdown(args.whole()),
} satisfies Readonly<Record<string, Helper>>;
