/*
 * Answers the conditions of a workflow and picks the lane that they lead to. For each rule, the
 * variable is looked up in the step context and the value is rendered as a template; both sides
 * then become a Comparable, and the operator's entry in TESTS decides. A group combines the
 * answers of its rules, and a lane is taken by the answer of its group. Nothing is kept between
 * calls.
 */
import { RE2JS } from 're2js';

import type {
  ConditionGroup,
  ConditionOperator,
  ConditionRule,
  WorkflowBranch,
  WorkflowStep,
} from '#shared/workflow/definition';
import { inThousands, readGroupedNumber } from '#shared/text/grouped-number';
import { isLongNumber } from '#shared/workflow/json-value';
import type { StepContext } from '#shared/workflow/step-context';

import { lookupTemplateValue, renderTemplate } from '../../step-kit/templates/render-template';

/** One side of a rule, in the forms in which rules compare. */
export interface Comparable {
  /**
   * Null for text that is no plain decimal number.
   */
  readonly number: number | null;
  readonly text: string;
  /**
   * Blank text, null and an empty array are empty; 0 and false are not.
   */
  readonly empty: boolean;
}

type Test = (actual: Comparable, expected: Comparable) => boolean;

const TESTS: Readonly<Record<ConditionOperator, Test>> = {
  equals: looseEquals,
  notEquals: (actual, expected) => !looseEquals(actual, expected),
  contains,
  notContains: (actual, expected) => !contains(actual, expected),
  greaterThan: ordered((actual, expected) => actual > expected),
  greaterThanOrEqual: ordered((actual, expected) => actual >= expected),
  lessThan: ordered((actual, expected) => actual < expected),
  lessThanOrEqual: ordered((actual, expected) => actual <= expected),
  startsWith: (actual, expected) => lower(actual).startsWith(lower(expected)),
  endsWith: (actual, expected) => lower(actual).endsWith(lower(expected)),
  isEmpty: ({ empty }) => empty,
  isNotEmpty: ({ empty }) => !empty,
  isTrue: (actual) => ['true', 'yes', 'on', '1'].includes(lower(actual)) || actual.number === 1,
  // Text such as "maybe" is neither true nor false, so this is not the negation of isTrue.
  isFalse: (actual) =>
    actual.empty || ['false', 'no', 'off', '0'].includes(lower(actual)) || actual.number === 0,
  // Compared with true and false by identity, because a broken pattern gives undefined: then
  // neither "matches" nor "notMatches" holds.
  matches: (actual, expected) => findsPattern(actual.text, expected.text) === true,
  notMatches: (actual, expected) => findsPattern(actual.text, expected.text) === false,
};

/** The first lane whose condition holds, or else the lane for everything else. */
export function chooseBranch(
  { branches = [] }: WorkflowStep,
  context: StepContext,
): WorkflowBranch | undefined {
  // The else lane is looked for only after the conditions have all failed, so its place in the
  // list does not matter.
  return (
    branches.find(({ kind, condition }) => kind === 'when' && evaluateGroup(condition, context)) ??
    branches.find(({ kind }) => kind === 'else')
  );
}

export function evaluateGroup(group: ConditionGroup | undefined, context: StepContext): boolean {
  // No rules means yes, so a "when" lane without any hides the lanes after it.
  if (!group || group.rules.length === 0) return true;
  // No rule is left out, so one that throws ends the group even when another has already settled
  // the answer.
  const answers = group.rules.map((rule) => evaluateRule(rule, context));
  return group.match === 'any' ? answers.includes(true) : !answers.includes(false);
}

export function evaluateRule(
  { variable, operator, value }: ConditionRule,
  context: StepContext,
): boolean {
  const path = variable
    .replace(/^\{\{\s*/, '')
    .replace(/\s*\}\}$/, '')
    .trim();
  const actual = toComparable(lookupTemplateValue(path, context));
  const expected = toComparable(renderTemplate(value, context));
  // An operator without an entry counts as not met.
  return TESTS[operator]?.(actual, expected) ?? false;
}

export function toComparable(value: unknown): Comparable {
  if (value == null) return { number: null, text: '', empty: true };
  if (typeof value === 'number') return { number: value, text: String(value), empty: false };
  if (typeof value === 'boolean') {
    return { number: Number(value), text: String(value), empty: false };
  }
  if (Array.isArray(value)) {
    // The text is JSON, so "contains" finds blue in ["red","blue"].
    return { number: null, text: JSON.stringify(value), empty: value.length === 0 };
  }
  const text = typeof value === 'string' ? value : (JSON.stringify(value) ?? '');
  const trimmed = text.trim();
  // " 12.50 " gives 12.5, while "1,000" and "1e3" get no number here; only the ordering operators
  // try further readings, in amountOf.
  return {
    number: /^-?\d+(?:\.\d+)?$/.test(trimmed) ? Number(trimmed) : null,
    text,
    empty: trimmed === '',
  };
}

export function looseEquals(one: Comparable, other: Comparable): boolean {
  // Otherwise the number NaN would equal the text "NaN" by the comparison of texts below.
  if (Number.isNaN(one.number)) return false;
  // As numbers, long ids would lose their last digits, and equal their neighbours.
  if (isLongNumber(one.text.trim()) || isLongNumber(other.text.trim())) {
    return one.text.trim() === other.text.trim();
  }
  // "5.0" equals 5, since both sides have a number; "Yes" does not equal "yes", since texts must
  // be identical.
  return one.number !== null && other.number !== null
    ? one.number === other.number
    : one.text === other.text;
}

function contains(actual: Comparable, expected: Comparable): boolean {
  return lower(actual).includes(lower(expected));
}

/** Two days or moments are as far apart as their times; all else is compared as numbers. */
function ordered(compare: (actual: number | bigint, expected: number | bigint) => boolean): Test {
  // A side without an amount makes the answer false in either direction, so "not greater" does not
  // imply "less or equal".
  return (actual, expected) => {
    const [from, to] = [momentOf(actual), momentOf(expected)];
    if (from !== undefined && to !== undefined) return compare(from, to);
    const [one, other] = [amountOf(actual), amountOf(expected)];
    return one !== undefined && other !== undefined && compare(one, other);
  };
}

/** "2027-01-31", with or without a time. */
function momentOf({ text }: Comparable): number | undefined {
  const [, day, time] =
    /^(\d{4}-\d\d-\d\d)(?:[T ](\d\d:\d\d(?::\d\d(?:\.\d+)?)?(?:Z|[+-]\d\d:?\d\d)?))?$/.exec(
      text.trim(),
    ) ?? [];
  // With a time added, a bare day is read as local midnight, like a written time without a zone;
  // alone it would be read as UTC. Impossible days give NaN and so no moment.
  const moment = day ? Date.parse(`${day}T${time ?? '00:00'}`) : NaN;
  return Number.isNaN(moment) ? undefined : moment;
}

function amountOf({ text, number }: Comparable): number | bigint | undefined {
  // A bigint keeps all digits, and JavaScript orders it correctly against an ordinary number.
  if (isLongNumber(text.trim())) return BigInt(text.trim());
  return number ?? readGroupedNumber(text) ?? inThousands(text.trim());
}

const lower = ({ text }: Comparable) => text.toLowerCase();

const PATTERN_FLAGS: Readonly<Record<string, number>> = {
  i: RE2JS.CASE_INSENSITIVE,
  m: RE2JS.MULTILINE,
  s: RE2JS.DOTALL,
};

/** What can be searched without keeping the application waiting. */
const MAX_SEARCHED_LENGTH = 100_000;
const MAX_PATTERN_LENGTH = 1000;

/** Undefined when the pattern is none. Text and pattern come from outside, so no search may explode. */
function findsPattern(text: string, written: string): boolean | undefined {
  // A bare pattern ignores case. Written as /error/ it has empty flags, not the default, and
  // respects case; /error/i ignores it again.
  const [, pattern = written.trim(), flags = 'i'] =
    /^\/(.+)\/([gimsuy]*)$/s.exec(written.trim()) ?? [];
  if (pattern.length > MAX_PATTERN_LENGTH || text.length > MAX_SEARCHED_LENGTH) {
    throw new Error(
      `A condition can look for a pattern of up to ${MAX_PATTERN_LENGTH} characters in a text of up to ${MAX_SEARCHED_LENGTH}. Use "contains", or shorten the text in a step before.`,
    );
  }
  // Flags without an entry, such as g and u, add nothing; y is handled by the search below.
  const options = [...flags].reduce((all, flag) => all | (PATTERN_FLAGS[flag] ?? 0), 0);
  try {
    // RE2 searches in linear time but lacks lookaheads and backreferences; such patterns end in
    // the catch, as do malformed ones.
    const matcher = RE2JS.compile(RE2JS.translateRegExp(pattern), options).matcher(text);
    return flags.includes('y') ? matcher.lookingAt() : matcher.find();
  } catch {
    return undefined;
  }
}
