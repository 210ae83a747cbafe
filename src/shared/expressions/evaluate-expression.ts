import { messageOf } from '#shared/errors';
import { TEMPLATE_HELPERS } from '#shared/templates/helper-names';
import { renderedText } from '#shared/templates/rendered-text';
import { isAtlassianDocument, richTextToMarkdown } from '#shared/templates/rich-text';
import { wordForm } from '#shared/templates/values';
import { type JsonRecord, plainText } from '#shared/workflow/json-value';

import { evaluateSafeExpression } from './evaluate-safe-expression';
import { collectReferencedTokens, splitTagArguments } from './referenced-tokens';
import { fieldTagReader, type TagReader, workflowTagReader } from './tag-readers';
import { insideOfSingleTag, replaceTags } from './tags';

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

/** How long the tags of one text may take together: a preview follows every key. */
const TIME_LIMIT_MS = 500;

/** Shows what a text yields for sample data. Never throws. */
export function evaluateExpression(
  text: string | null | undefined,
  context: JsonRecord = {},
  mode: ExpressionMode = 'field',
): EvaluationResult {
  const start = performance.now();
  const expression = text ?? '';
  const outcome = outcomeOf(expression, context, mode);
  const referencedTokens = collectReferencedTokens(expression);
  const durationMs = Math.round((performance.now() - start) * 100) / 100;
  return { ...outcome, referencedTokens, durationMs };
}

type Outcome = Omit<EvaluationResult, 'referencedTokens' | 'durationMs'>;

function outcomeOf(text: string, context: JsonRecord, mode: ExpressionMode): Outcome {
  try {
    if (text.trim() === '') return putTogether('');
    return mode === 'field' ? inField(text.trim(), context) : inWorkflow(text, context);
  } catch (error) {
    const failure = { evaluatedType: 'undefined', formattedValue: 'Error' } as const;
    return { success: false, ...failure, error: messageOf(error) };
  }
}

function inField(text: string, context: JsonRecord): Outcome {
  const reader = fieldTagReader(context);
  return hasTags(text) ? withTags(text, reader) : typed(evaluateSafeExpression(text, reader.scope));
}

/** Here white space counts, also around a single tag. */
function inWorkflow(text: string, context: JsonRecord): Outcome {
  return hasTags(text) ? withTags(text, workflowTagReader(context)) : typed(text);
}

const hasTags = (text: string) => text.includes('{{') && text.includes('}}');

/** A text that is one tag has the value of that tag, with its type. */
function withTags(text: string, reader: TagReader): Outcome {
  const single = insideOfSingleTag(text);
  if (single !== undefined) return typed(readTag(single, reader));
  const end = Date.now() + TIME_LIMIT_MS;
  const write = (inside: string) => {
    if (Date.now() > end) {
      throw new Error('This text takes too long to preview. Try a part of it, or less data.');
    }
    const value = readTag(inside, reader);
    return typeof value === 'object' ? renderedText(value) : plainText(value);
  };
  return putTogether(replaceTags(text, write));
}

function readTag(inside: string, reader: TagReader): unknown {
  const [name = ''] = splitTagArguments(inside);
  if (TEMPLATE_HELPERS.has(name)) return reader.call(name, inside);
  const value = reader.value(inside);
  return isAtlassianDocument(value) ? richTextToMarkdown(value) : value;
}

function putTogether(value: string): Outcome {
  return { success: true, value, evaluatedType: 'string', formattedValue: `"${value}"` };
}

function typed(value: unknown): Outcome {
  const isData = typeof value === 'object' && value !== null;
  const formattedValue = isData ? JSON.stringify(value, null, 2) : wordForm(value);
  return { success: true, value, evaluatedType: typeNameOf(value), formattedValue };
}

function typeNameOf(value: unknown): ExpressionType {
  if (value === null) return 'null';
  if (Array.isArray(value)) return 'array';
  const name = typeof value;
  return name === 'string' || name === 'number' || name === 'boolean' || name === 'undefined'
    ? name
    : 'object';
}
