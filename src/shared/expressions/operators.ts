/*
 * Lookup tables from an operator's symbol to a function of two values already evaluated.
 * Arithmetic reads both sides as numbers, while ordering, loose equality and addition first turn
 * lists and records into texts and then choose between text and number. Strict equality compares
 * the values untouched.
 */
import { readNumber, wordForm } from '#shared/templates/values';

/** What the operators of expressions give, for values of any kind. */

type Operator = (left: unknown, right: unknown) => unknown;
type Side = number | string;

const arithmetic =
  (calculate: (a: number, b: number) => number): Operator =>
  (left, right) =>
    calculate(readNumber(left), readNumber(right));

/** Two texts compare as texts, all else as numbers. */
const comparison =
  (holds: (a: Side, b: Side) => boolean): Operator =>
  (left, right) => {
    const [a, b] = [simple(left), simple(right)];
    // Both sides must be texts for text order: '10' < '9' holds, whereas '10' < 9 goes through
    // readNumber.
    return typeof a === 'string' && typeof b === 'string'
      ? holds(a, b)
      : holds(readNumber(a), readNumber(b));
  };

export const EQUALITY: ReadonlyMap<string, Operator> = new Map<string, Operator>([
  ['===', (left, right) => left === right],
  ['!==', (left, right) => left !== right],
  ['==', equalsLoosely],
  ['!=', (left, right) => !equalsLoosely(left, right)],
]);

export const COMPARISON: ReadonlyMap<string, Operator> = new Map([
  ['<=', comparison((a, b) => a <= b)],
  ['>=', comparison((a, b) => a >= b)],
  ['<', comparison((a, b) => a < b)],
  ['>', comparison((a, b) => a > b)],
]);

export const SUM: ReadonlyMap<string, Operator> = new Map([
  ['+', add],
  ['-', arithmetic((a, b) => a - b)],
]);

export const PRODUCT: ReadonlyMap<string, Operator> = new Map([
  ['*', arithmetic((a, b) => a * b)],
  ['/', arithmetic((a, b) => a / b)],
  ['%', arithmetic((a, b) => a % b)],
]);

function equalsLoosely(left: unknown, right: unknown): boolean {
  // Null and undefined equal each other and nothing else, so null == 0 and null == '' are false.
  if (left == null || right == null) return left == null && right == null;
  if (typeof left === typeof right) return left === right;
  const [a, b] = [simple(left), simple(right)];
  // Reached only for different types: a list against a text compares as texts, a number against a
  // text as numbers.
  return typeof a === typeof b ? a === b : readNumber(a) === readNumber(b);
}

/**
 * One text is enough to join, and a list or record counts as one.
 */
function add(left: unknown, right: unknown): Side {
  const [a, b] = [simple(left), simple(right)];
  return typeof a === 'string' || typeof b === 'string'
    ? wordForm(a) + wordForm(b)
    : readNumber(a) + readNumber(b);
}

/** Lists and records take part as texts. */
const simple = (value: unknown) =>
  typeof value === 'object' && value !== null ? wordForm(value) : value;
