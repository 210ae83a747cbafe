/*
 * Splits each helper into `read`, which picks a template's arguments, and `compute`, which works
 * on plain values. A caller that already has its values can therefore use `compute` alone and keep
 * a number or other typed result. `writtenOut` joins the two halves for templates and turns the
 * result into text. The small factories below cover the common ways of reading, and the table
 * spells out the rest.
 */
import {
  type ArithmeticOperation,
  formatBoolean,
  formatTemplateNumber,
  templateArithmetic,
  templateJson,
} from '#shared/templates/formatted-values';
import type { Helper, HelperArguments } from '#shared/templates/helper-arguments';
import {
  isAtlassianDocument,
  richTextToMarkdown,
  richTextToPlainText,
} from '#shared/templates/rich-text';
import { htmlEscape } from '#shared/templates/text-tools/escapes';
import { readNumber, textForm } from '#shared/templates/values';
import { isRecord, plainText } from '#shared/workflow/json-value';

/**
 * The helpers whose results keep their type where no text is written around them. Templates use them,
 * and so do the expressions of forms, which find the arguments in their own way.
 */
export interface TypedHelper {
  /** What a template hands it of the words behind its name. */
  read(args: HelperArguments): readonly [unknown, unknown?];
  /**
   * Must cope with undefined in either place, since `read` may find nothing.
   */
  compute(value: unknown, option?: unknown): unknown;
}

/** As a template writes its result. */
export function writtenOut({ read, compute }: TypedHelper): Helper {
  // The pair from `read` becomes the two parameters of `compute`, so their order has to agree.
  return (args) => plainText(compute(...read(args)));
}

type Compute = TypedHelper['compute'];

/**
 * Takes everything behind the name as one value, where `ofFirst` takes only the first argument.
 */
const ofWhole = (compute: Compute): TypedHelper => ({ read: (args) => [args.whole()], compute });
const ofFirst = (compute: Compute): TypedHelper => ({ read: (args) => [args.value(0)], compute });

/**
 * A missing or null operand counts as 0, but a text that is no number gives NaN to the operation.
 */
const arithmetic = (operation: ArithmeticOperation): TypedHelper => ({
  read: (args) => [args.operand(0), args.operand(1)],
  compute: (a, b) => templateArithmetic(operation, readNumber(a ?? 0), readNumber(b ?? 0)),
});

/** An element of a list or a character of a text. */
const elementAt = (index: number) =>
  ofWhole((value) =>
    Array.isArray(value) || typeof value === 'string' ? plainText(value.at(index)) : '',
  );

/**
 * Keeps nested objects and nulls visible in a joined list: `[null, {"a": 1}]` becomes `null,
 * {"a":1}`.
 */
const itemText = (item: unknown): string =>
  isRecord(item) ? JSON.stringify(item) : textForm(item);

/**
 * One object serves four names in the table, so a change here alters them all.
 */
const richTextAsPlain = ofFirst(richTextToPlainText);

export const TYPED_HELPERS = {
  uppercase: ofWhole((value) => plainText(value).toUpperCase()),
  lowercase: ofWhole((value) => plainText(value).toLowerCase()),
  trim: ofWhole((value) => plainText(value).trim()),
  length: ofWhole((value) =>
    Array.isArray(value) || typeof value === 'string' ? value.length : 0,
  ),
  first: elementAt(0),
  last: elementAt(-1),
  default: {
    read: (args) => [args.value(0), args.rest(1)],
    // Only undefined, null and the empty text give way to the fallback; 0 and false are values and
    // stay.
    compute: (value, fallback) => plainText((value ?? '') === '' ? fallback : value),
  },
  join: {
    // The separator is whatever follows the first argument. If that is not a text, `, ` is used.
    read: (args) => [args.value(0), args.rest(1)],
    compute: (value, separator) =>
      Array.isArray(value)
        ? value.map(itemText).join(typeof separator === 'string' ? separator : ', ')
        : plainText(value),
  },
  number: {
    read: (args) => [args.value(0), args.word(1)],
    compute: (value, decimals) =>
      formatTemplateNumber(value, decimals === undefined ? undefined : plainText(decimals)),
  },

  add: arithmetic('add'),
  subtract: arithmetic('subtract'),
  multiply: arithmetic('multiply'),
  divide: arithmetic('divide'),

  formatBoolean: ofWhole(formatBoolean),
  toJSON: ofWhole((value) => JSON.stringify(value, null, 2) ?? value),
  jsonFormat: {
    // The bare word is tried only when the argument has no value, or null.
    read: (args) => [args.value(0), args.value(1) ?? args.word(1)],
    // The default of 2 applies to undefined alone; a null indentation would be read as 0.
    compute: (value, indentation = 2) => templateJson(value, readNumber(indentation)),
  },
  jsonMinify: ofFirst((value) => templateJson(value)),

  plainText: richTextAsPlain,
  stripHtml: richTextAsPlain,
  strip_html: richTextAsPlain,
  htmlToText: richTextAsPlain,
  richText: ofFirst(richTextToMarkdown),
  escapeHtml: ofFirst((value) =>
    htmlEscape(isAtlassianDocument(value) ? richTextToPlainText(value) : plainText(value)),
  ),

  uuid: { read: () => [undefined], compute: () => crypto.randomUUID() },
} satisfies Readonly<Record<string, TypedHelper>>;
