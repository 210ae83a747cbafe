import { hasOwn } from '#shared/templates/paths';
import { readNumber, wordForm } from '#shared/templates/values';
import type { JsonRecord } from '#shared/workflow/json-value';
import { unsafeVariableKeys } from '#shared/workflow/result-key';

import { COMPARISON, EQUALITY, PRODUCT, SUM } from './operators';
import { ExpressionError, type Token, tokenizeExpression } from './tokenize-expression';

/**
 * Small expressions over data, such as `input.total > 10 ? "large" : "small"`. They can read the
 * data's own keys and nothing else, and neither call nor change anything.
 */

export const MAX_EXPRESSION_LENGTH = 10_000;
export const MAX_EXPRESSION_STEPS = 2000;

/** A step over a long list takes a while, and an expression can have many of them. */
const TIME_LIMIT_MS = 500;

const TOO_COMPLEX = 'Expression is too complex to evaluate.';

/** Names that can neither be looked up nor be read of a value. */
export const BLOCKED_KEYS = unsafeVariableKeys;

/** The value of an expression. Whatever fails is an `ExpressionError`. */
export function evaluateSafeExpression(expression: string, scope: JsonRecord = {}): unknown {
  if (typeof expression !== 'string') throw new ExpressionError('Expression must be a string.');
  if (expression.length > MAX_EXPRESSION_LENGTH) {
    throw new ExpressionError('Expression is too long to evaluate.');
  }
  const tokens = tokenizeExpression(expression);
  if (tokens.length === 0) throw new ExpressionError('Expression is empty.');
  try {
    return new ExpressionParser(tokens, scope).evaluate();
  } catch (error) {
    // Brackets that are never closed cost few steps, and can fill the stack before those run out.
    throw error instanceof RangeError ? new ExpressionError(TOO_COMPLEX) : error;
  }
}

/**
 * Evaluates while it reads, with one method for each level of precedence. Operands and branches are
 * always evaluated, so that a fault anywhere in the text shows at once.
 */
export class ExpressionParser {
  private pos = 0;
  private nodes = 0;
  private readonly end = Date.now() + TIME_LIMIT_MS;

  constructor(
    private readonly tokens: readonly Token[],
    private readonly scope: JsonRecord,
  ) {}

  evaluate(): unknown {
    const value = this.ternary();
    const rest = this.peek();
    if (rest) throw unexpected(rest);
    return value;
  }

  ternary(): unknown {
    const condition = this.nullish();
    if (!this.eat('?')) return condition;
    const first = this.ternary();
    this.expect(':');
    const second = this.ternary();
    return condition ? first : second;
  }

  nullish(): unknown {
    let left = this.logicalOr();
    while (this.eat('??')) {
      const right = this.logicalOr();
      left ??= right;
    }
    return left;
  }

  logicalOr(): unknown {
    let left = this.logicalAnd();
    while (this.eat('||')) {
      const right = this.logicalAnd();
      left ||= right;
    }
    return left;
  }

  logicalAnd(): unknown {
    let left = this.equality();
    while (this.eat('&&')) {
      const right = this.equality();
      left &&= right;
    }
    return left;
  }

  equality(): unknown {
    let left = this.relational();
    for (let apply; (apply = this.operator(EQUALITY));) left = apply(left, this.relational());
    return left;
  }

  relational(): unknown {
    let left = this.additive();
    for (let apply; (apply = this.operator(COMPARISON));) left = apply(left, this.additive());
    return left;
  }

  additive(): unknown {
    let left = this.multiplicative();
    for (let apply; (apply = this.operator(SUM));) left = apply(left, this.multiplicative());
    return left;
  }

  multiplicative(): unknown {
    let left = this.unary();
    for (let apply; (apply = this.operator(PRODUCT));) left = apply(left, this.unary());
    return left;
  }

  unary(): unknown {
    this.budget();
    if (this.eat('!')) return !this.unary();
    if (this.eat('-')) return -readNumber(this.unary());
    if (this.eat('+')) return readNumber(this.unary());
    return this.postfix();
  }

  postfix(): unknown {
    let target = this.primary();
    for (;;) {
      this.budget();
      if (this.eat('.')) {
        const name = this.peek();
        if (name?.type !== 'ident') {
          throw new ExpressionError('Expected a property name after ".".');
        }
        this.pos++;
        target = readMember(target, name.value);
      } else if (this.eat('[')) {
        const key = this.ternary();
        this.expect(']');
        target = readMember(target, typeof key === 'number' ? key : wordForm(key));
      } else {
        return target;
      }
    }
  }

  primary(): unknown {
    this.budget();
    const token = this.peek();
    if (!token) throw new ExpressionError('Unexpected end of expression.');
    if (this.eat('(')) {
      const value = this.ternary();
      this.expect(')');
      return value;
    }
    if (this.eat('[')) return this.list();
    if (token.type === 'punct') throw unexpected(token);
    this.pos++;
    if (token.type === 'str') return token.value;
    return token.type === 'num' ? Number(token.value) : this.named(token.value);
  }

  peek(): Token | undefined {
    return this.tokens[this.pos];
  }

  /** Takes the symbol if it comes next. */
  eat(symbol: string): boolean {
    const token = this.peek();
    const isNext = token?.type === 'punct' && token.value === symbol;
    if (isNext) this.pos++;
    return isNext;
  }

  expect(symbol: string): void {
    if (!this.eat(symbol)) throw new ExpressionError(`Expected '${symbol}'.`);
  }

  /** Counts a step. */
  budget(): void {
    if (++this.nodes > MAX_EXPRESSION_STEPS || Date.now() > this.end) {
      throw new ExpressionError(TOO_COMPLEX);
    }
  }

  /** Takes one of the operators if it comes next. */
  private operator<Operator>(operators: ReadonlyMap<string, Operator>): Operator | undefined {
    this.budget();
    const token = this.peek();
    const operator = token?.type === 'punct' ? operators.get(token.value) : undefined;
    if (operator) this.pos++;
    return operator;
  }

  /** What follows an opening bracket. */
  private list(): unknown[] {
    const elements: unknown[] = [];
    if (this.eat(']')) return elements;
    do elements.push(this.ternary());
    while (this.eat(','));
    this.expect(']');
    return elements;
  }

  private named(name: string): unknown {
    if (CONSTANTS.has(name)) return CONSTANTS.get(name);
    checkKey(name);
    return hasOwn(this.scope, name) ? this.scope[name] : undefined;
  }
}

const CONSTANTS = new Map<string, unknown>([
  ['true', true],
  ['false', false],
  ['null', null],
  ['undefined', undefined],
]);

/** A value's own member, or undefined. Texts have their length and their characters. */
export function readMember(target: unknown, key: string | number): unknown {
  if (target == null) return undefined;
  if (typeof key === 'string') checkKey(key);
  if (typeof target === 'string' || Array.isArray(target)) {
    if (key === 'length') return target.length;
    const index = readNumber(key);
    if (Number.isInteger(index)) return target[index];
  }
  return hasOwn(target, String(key)) ? target[String(key)] : undefined;
}

function checkKey(key: string): void {
  if (BLOCKED_KEYS.has(key)) throw new ExpressionError(`Access to '${key}' is not allowed.`);
}

const unexpected = ({ value }: Token) => new ExpressionError(`Unexpected token '${value}'.`);
