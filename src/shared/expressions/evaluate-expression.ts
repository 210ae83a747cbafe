import type { JsonRecord } from '#shared/workflow/json-value';

/**
 * A form evaluates expressions ("field"), a workflow fills in templates ("workflow"). A text without
 * tags is an expression in a form, and just a text in a workflow.
 */
export type ExpressionMode = 'field' | 'workflow';

export type ExpressionType =
  'string' | 'number' | 'boolean' | 'null' | 'undefined' | 'array' | 'object';

/** What came of an expression, failures included. */
export interface EvaluationResult {
  readonly success: boolean;
  /** Missing after a failure. */
  readonly value?: unknown;
  readonly evaluatedType: ExpressionType;
  /** The value as a person reads it. */
  readonly formattedValue: string;
  /** Why it failed. */
  readonly error?: string;
  /** The names and paths that the text refers to. */
  readonly referencedTokens: readonly string[];
  readonly durationMs: number;
}

/** Shows what a text yields for sample data. Never throws. */
export function evaluateExpression(
  _text: string | null | undefined,
  _context: JsonRecord = {},
  _mode: ExpressionMode = 'field',
): EvaluationResult {
  throw new Error('Expressions are not evaluated yet.');
}
