import { diagramToMarkdown } from '#shared/templates/diagram-markdown';
import {
  type ArithmeticOperation,
  formatBoolean,
  formatTemplateNumber,
  templateArithmetic,
  templateJson,
} from '#shared/templates/formatted-values';
import type { Helper } from '#shared/templates/helper-arguments';
import {
  isAtlassianDocument,
  richTextToMarkdown,
  richTextToPlainText,
} from '#shared/templates/rich-text';
import { urlEncode } from '#shared/templates/text-tools/encodings';
import { htmlEscape } from '#shared/templates/text-tools/escapes';
import { readNumber, textForm } from '#shared/templates/values';
import { plainText } from '#shared/workflow/json-value';

/** The helpers for values of a run: texts, lists, numbers, comparisons, diagrams and rich text. */

const arithmetic =
  (operation: ArithmeticOperation): Helper =>
  (args) =>
    String(templateArithmetic(operation, args.operand(0), args.operand(1)));

const comparison =
  (operator: string): Helper =>
  (args) =>
    String(args.compare(operator));

const onWholeText =
  (change: (text: string) => string): Helper =>
  (args) =>
    change(args.wholeText());

/** An element of a list or a character of a text. */
const elementAt =
  (index: number): Helper =>
  (args) => {
    const value = args.whole();
    return Array.isArray(value) || typeof value === 'string' ? plainText(value.at(index)) : '';
  };

const richTextAsPlain: Helper = (args) => richTextToPlainText(args.value(0));

export const VALUE_HELPERS = {
  formatBoolean: (args) => formatBoolean(args.whole()),
  escapeNewlines: onWholeText((text) => text.replace(/\r\n|\r|\n/g, '<br>')),
  uppercase: onWholeText((text) => text.toUpperCase()),
  lowercase: onWholeText((text) => text.toLowerCase()),
  trim: onWholeText((text) => text.trim()),
  encodeURIComponent: onWholeText(urlEncode),
  length: (args) => {
    const value = args.whole();
    return String(Array.isArray(value) || typeof value === 'string' ? value.length : 0);
  },
  first: elementAt(0),
  last: elementAt(-1),
  toJSON: (args) => {
    const value = args.whole();
    return JSON.stringify(value, null, 2) ?? plainText(value);
  },
  join: (args) => {
    const value = args.value(0);
    return Array.isArray(value) ? value.map(textForm).join(args.rest(1) ?? ', ') : plainText(value);
  },
  default: (args) => {
    const value = args.value(0) ?? '';
    return value === '' ? (args.rest(1) ?? '') : plainText(value);
  },
  slice: (args) => {
    const value = args.value(0);
    const range = [args.integer(1) ?? 0, args.integer(2)] as const;
    return Array.isArray(value)
      ? JSON.stringify(value.slice(...range))
      : plainText(value).slice(...range);
  },
  replace: (args) => {
    const [text, old, replacement] = [args.text(0), args.literal(1), args.rest(2) ?? ''];
    return old ? text.replaceAll(old, () => replacement) : text;
  },
  number: (args) => formatTemplateNumber(args.value(0), args.word(1)),

  add: arithmetic('add'),
  subtract: arithmetic('subtract'),
  multiply: arithmetic('multiply'),
  divide: arithmetic('divide'),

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
  plainText: richTextAsPlain,
  stripHtml: richTextAsPlain,
  strip_html: richTextAsPlain,
  htmlToText: richTextAsPlain,
  richText: (args) => richTextToMarkdown(args.value(0)),
  escapeHtml: (args) => {
    const value = args.value(0);
    return htmlEscape(isAtlassianDocument(value) ? richTextToPlainText(value) : plainText(value));
  },

  jsonFormat: (args) => templateJson(args.value(0), readNumber(args.value(1) ?? args.word(1) ?? 2)),
  jsonMinify: (args) => templateJson(args.value(0)),
} satisfies Readonly<Record<string, Helper>>;
