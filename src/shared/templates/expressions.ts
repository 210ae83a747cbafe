import { type TemplateFrame, inFrame } from '#shared/templates/frames';
import { readerOf } from '#shared/templates/paths';
import { SECRETS_TEXT, SecretsView } from '#shared/templates/secrets-view';
import { isRecord } from '#shared/workflow/json-value';
import { isTruthy, readNumber, textForm, wordForm } from '#shared/templates/values';

export type { TemplateFrame };

/** What stands between the braces: words, paths and comparisons. */

/** Cuts an expression at its blanks, but not inside quotes or parentheses. Both stay on. */
export function splitArguments(text: string): string[] {
  const words: string[] = [];
  let start = 0;
  let quote = '';
  let depth = 0;
  for (let at = 0; at <= text.length; at++) {
    const character = text[at] ?? ' ';
    if ((character === '"' || character === "'") && text[at - 1] !== '\\') {
      if (!quote) quote = character;
      else if (quote === character) quote = '';
    } else if (at === text.length || (!quote && depth === 0 && isBlank(character))) {
      if (at > start) words.push(text.slice(start, at));
      start = at + 1;
    } else if (!quote) {
      if (character === '(') depth++;
      else if (character === ')') depth--;
    }
  }
  return words;
}

/** Asks about the seldom ones only when it must: an expression can be very long. */
const isBlank = (character: string) =>
  character === ' ' || ((character < '!' || character > '~') && /\s/.test(character));

/** The value of a path or comparison in a frame; undefined when there is none. */
export function resolveTemplatePath(expression: string, frame: TemplateFrame): unknown {
  const value = compileExpression(expression)(frame);
  // Copies of the secrets would be empty.
  if (value instanceof SecretsView) return SECRETS_TEXT;
  const { root } = frame;
  return value === root && root.secrets instanceof SecretsView
    ? { ...root, secrets: SECRETS_TEXT }
    : value;
}

/** Finds the value of an expression in a frame. */
export type Resolve = (frame: TemplateFrame) => unknown;

/** "not (not (not …" */
const MAX_DEPTH = 20;

/** Prepares a path or comparison once for many frames. */
export function compileExpression(expression: string, depth = 0): Resolve {
  if (depth > MAX_DEPTH) {
    throw new Error(`A condition in this template is nested more than ${MAX_DEPTH} levels deep.`);
  }
  let path = expression.trim();
  if (path.startsWith('(') && path.endsWith(')')) path = path.slice(1, -1).trim();
  if (path === '') return () => undefined;
  if (path === 'this' || path === '.') return ({ value }) => value;
  if (path === '@root' || path === 'root') return ({ root }) => root;
  if (path.startsWith('@root.')) {
    const read = readerOf(path.slice('@root.'.length));
    return ({ root }) => read(root);
  }
  const [operator = '', ...operands] = splitArguments(path);
  return operands.length > 0 && COMPARISONS.has(operator)
    ? compileComparison(operator, operands, depth)
    : compilePath(path);
}

/** In the scope that the path names, and else at the root. */
function compilePath(written: string): Resolve {
  const [outwards = ''] = /^(?:\.\.\/)*/.exec(written) ?? [];
  const path = written.slice(outwards.length).replace(/^(?:this\.|\.\/)/, '');
  const read = readerOf(path);
  const readFrame = inFrame(path, read);
  const [name = ''] = path.split(/[.[]/, 1);
  const find = (scope: TemplateFrame) => {
    const value = readFrame(scope);
    return value === undefined && !isMissingColumn(scope, name) ? read(scope.root) : value;
  };
  if (!outwards) return find;
  return (frame) => {
    let scope: TemplateFrame | undefined = frame;
    for (let left = outwards.length; left > 0; left -= '../'.length) scope = scope?.parent;
    return scope && find(scope);
  };
}

/**
 * Whether other items of the loop's list have the field that this one lacks. What somebody typed into
 * the form of the run must not stand in for it: it belongs to somebody else.
 */
function isMissingColumn({ hasColumn, root }: TemplateFrame, name: string): boolean {
  const { input } = root;
  const params = isRecord(input) && isRecord(input['params']) ? input['params'] : {};
  const isOfForm = Object.hasOwn(params, name) && Object.is(params[name], root[name]);
  return isOfForm && hasColumn?.(name) === true;
}

/** Whether a comparison holds, by how the left side stands to the right: -1, 0 or 1. */
const ORDERINGS = new Map<string, (order: number) => boolean>([
  ['gte', (order) => order >= 0],
  ['gt', (order) => order > 0],
  ['lte', (order) => order <= 0],
  ['lt', (order) => order < 0],
]);

const COMPARISONS = new Set([...ORDERINGS.keys(), 'eq', 'neq', 'and', 'or', 'not']);

export function compileComparison(
  operator: string,
  operands: readonly string[],
  depth = 0,
): (frame: TemplateFrame) => boolean {
  const compile = (expression: string) => compileExpression(expression, depth + 1);
  if (operator === 'not') {
    // "not not not …" is read at once.
    const more = Math.max(
      operands.findIndex((word) => word !== 'not'),
      0,
    );
    const value = compile(operands.slice(more).join(' '));
    return (frame) => isTruthy(value(frame)) === (more % 2 === 1);
  }
  if (operator === 'and' || operator === 'or') {
    const values = operands.map(compile);
    return operator === 'and'
      ? (frame) => values.every((value) => isTruthy(value(frame)))
      : (frame) => values.some((value) => isTruthy(value(frame)));
  }

  const [path = '', ...words] = operands;
  const literal = words.join(' ');
  const leftSide = compile(path);
  // A quoted text, else the value at the path, else the words themselves.
  const [, , quoted] = /^(["'])([^]*)\1$/.exec(literal) ?? [];
  const rightValue = quoted === undefined ? compile(literal) : () => quoted;
  const rightSide = (frame: TemplateFrame) => rightValue(frame) ?? literal;
  if (operator === 'eq' || operator === 'neq') {
    const isEqual = (frame: TemplateFrame) => {
      const [left, right] = [leftSide(frame), textForm(rightSide(frame))];
      return wordForm(left) === right || (left == null && right === '');
    };
    return operator === 'eq' ? isEqual : (frame) => !isEqual(frame);
  }

  const holds = ORDERINGS.get(operator) ?? (() => false);
  return (frame) => {
    const [left, right] = [leftSide(frame), rightSide(frame)];
    const [a, b] = [readNumber(left), readNumber(right)];
    const numeric = left !== '' && literal !== '' && !Number.isNaN(a) && !Number.isNaN(b);
    return holds(numeric ? orderOf(a, b) : orderOf(wordForm(left), textForm(right)));
  };
}

function orderOf<Side extends number | string>(a: Side, b: Side): number {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}
