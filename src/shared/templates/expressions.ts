import { readPath } from '#shared/templates/paths';
import { isTruthy, readNumber, textForm } from '#shared/templates/values';
import type { JsonRecord } from '#shared/workflow/json-value';

/** What stands between the braces: words, paths and comparisons. */

/** One scope of a render. */
export interface TemplateFrame {
  /** The current item, at the top the root. */
  readonly value: unknown;
  readonly parent?: TemplateFrame;
  readonly root: JsonRecord;
}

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
    } else if (at === text.length || (!quote && depth === 0 && /\s/.test(character))) {
      if (at > start) words.push(text.slice(start, at));
      start = at + 1;
    } else if (!quote) {
      if (character === '(') depth++;
      else if (character === ')') depth--;
    }
  }
  return words;
}

/** The value of a path or comparison in a frame; undefined when there is none. */
export function resolveTemplatePath(expression: string, frame: TemplateFrame): unknown {
  let path = expression.trim();
  if (path.startsWith('(') && path.endsWith(')')) path = path.slice(1, -1).trim();
  if (path === '') return undefined;
  if (path === 'this' || path === '.') return frame.value;
  if (path === '@root' || path === 'root') return frame.root;
  if (path.startsWith('@root.')) return readPath(frame.root, path.slice(6));

  const [operator = '', ...operands] = splitArguments(path);
  if (operands.length > 0 && COMPARISONS.has(operator)) return compare(operator, operands, frame);

  let scope: TemplateFrame | undefined = frame;
  while (path.startsWith('../')) {
    scope = scope?.parent;
    path = path.slice(3);
  }
  if (!scope) return undefined;
  path = path.replace(/^(?:this\.|\.\/)/, '');
  const value = readPath(scope.value, path);
  return value === undefined ? readPath(frame.root, path) : value;
}

/** Whether a comparison holds, by how the left side stands to the right: -1, 0 or 1. */
const ORDERINGS = new Map<string, (order: number) => boolean>([
  ['gte', (order) => order >= 0],
  ['gt', (order) => order > 0],
  ['lte', (order) => order <= 0],
  ['lt', (order) => order < 0],
]);

const COMPARISONS = new Set([...ORDERINGS.keys(), 'eq', 'neq', 'and', 'or', 'not']);

export function compare(
  operator: string,
  operands: readonly string[],
  frame: TemplateFrame,
): boolean {
  const holds = (expression: string) => isTruthy(resolveTemplatePath(expression, frame));
  if (operator === 'and') return operands.every(holds);
  if (operator === 'or') return operands.some(holds);
  if (operator === 'not') return !holds(operands.join(' '));

  const [path = '', ...words] = operands;
  const left = resolveTemplatePath(path, frame);
  const literal = words.join(' ');
  const right = rightSide(literal, frame);
  const leftText = left === undefined ? 'undefined' : textForm(left);
  const rightText = textForm(right);
  if (operator === 'eq') return leftText === rightText;
  if (operator === 'neq') return leftText !== rightText;

  const [a, b] = [readNumber(left), readNumber(right)];
  const numeric = left !== '' && literal !== '' && !Number.isNaN(a) && !Number.isNaN(b);
  const order = numeric ? orderOf(a, b) : orderOf(leftText, rightText);
  return ORDERINGS.get(operator)?.(order) ?? false;
}

/** A quoted text, else the value at the path, else the words themselves. */
function rightSide(literal: string, frame: TemplateFrame): unknown {
  const [, , quoted] = /^(["'])([^]*)\1$/.exec(literal) ?? [];
  return quoted ?? resolveTemplatePath(literal, frame) ?? literal;
}

function orderOf<Side extends number | string>(a: Side, b: Side): number {
  if (a === b) return 0;
  return a < b ? -1 : 1;
}
