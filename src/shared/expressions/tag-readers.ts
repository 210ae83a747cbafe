import { resolveTemplatePath, splitArguments } from '#shared/templates/expressions';
import { HelperArguments, HelperWords } from '#shared/templates/helper-arguments';
import { templateNames } from '#shared/templates/template-root';
import { TYPED_HELPERS, type TypedHelper } from '#shared/templates/typed-helpers';
import { isRecord, type JsonRecord, recordOf } from '#shared/workflow/json-value';

import { evaluateSafeExpression } from './evaluate-safe-expression';
import { lookupPath, PLAIN_PATH_PATTERN } from './lookup-path';
import { splitTagArguments } from './referenced-tokens';

/** What stands between the braces of a tag, read against sample data. */
export interface TagReader {
  /** The value of anything but a call of a helper. */
  value(expression: string): unknown;
  /** What a helper gives for the words behind its name. */
  call(helper: string, expression: string): unknown;
}

/** A helper that works in a run only. */
export class HelperNotPreviewableError extends Error {
  override readonly name = 'HelperNotPreviewableError';

  constructor(readonly helperName: string) {
    super(`The "${helperName}" helper runs in the workflow engine and cannot be previewed here.`);
  }
}

const helpers: ReadonlyMap<string, TypedHelper> = new Map(Object.entries(TYPED_HELPERS));

function helperNamed(name: string): TypedHelper {
  const helper = helpers.get(name);
  if (!helper) throw new HelperNotPreviewableError(name);
  return helper;
}

/** A form has expressions, and values as arguments. */
export function fieldTagReader(context: JsonRecord): TagReader & { readonly scope: JsonRecord } {
  const scope = buildFieldScope(context);
  return {
    scope,
    value: (expression) =>
      PLAIN_PATH_PATTERN.test(expression)
        ? lookupPath(scope, expression)
        : evaluateSafeExpression(expression, scope),
    call(name, expression) {
      const [, ...words] = splitTagArguments(expression);
      const [value, option] = words.map((word) => argumentOf(word, scope));
      return helperNamed(name).compute(value, option);
    },
  };
}

/** A workflow is read by the engine's own rules, so that the run gives what the preview gave. */
export function workflowTagReader(context: JsonRecord): TagReader {
  const part = (name: string) => recordOf(context[name]);
  const input = part('input');
  const root = templateNames({
    input: { ...input, params: recordOf(input.params) },
    results: part('results'),
    variables: part('variables'),
    task: part('task'),
    workflow: part('workflow'),
    settings: part('settings'),
    bag: part('bag'),
    secrets: part('secrets'),
  });
  const frame = { value: root, root };
  return {
    value(expression) {
      if (PLAIN_PATH_PATTERN.test(expression)) return resolveTemplatePath(expression, frame);
      throw new Error(
        'Workflow tags support variable paths and helpers. Use a Condition or Switch step for comparisons and branching.',
      );
    },
    call(name, expression) {
      const [, ...words] = splitArguments(expression);
      if (words.some((word) => word.startsWith('('))) {
        throw new Error(
          'Nested helpers cannot be previewed here. Use workflow step debugging to verify this template.',
        );
      }
      const { read, compute } = helperNamed(name);
      return compute(...read(new HelperArguments(new HelperWords(words), frame)));
    },
  };
}

const CONSTANTS = new Map<string, unknown>([
  ['true', true],
  ['false', false],
  ['null', null],
]);

/** A text in quotes, a number, a constant, or else the value at a path. */
function argumentOf(word: string, scope: JsonRecord): unknown {
  if (/^["'][^]*["']$/.test(word)) return word.slice(1, -1);
  if (!Number.isNaN(Number(word))) return Number(word);
  return CONSTANTS.has(word) ? CONSTANTS.get(word) : lookupPath(scope, word);
}

/** The names of a form's expressions. What a step gave is among the results, by the step's name. */
function buildFieldScope(context: JsonRecord): JsonRecord {
  const { input, steps, results, variables, secrets, env, ...others } = context;
  const outputs = Object.entries(recordOf(steps)).map(([name, step]) => [
    name,
    isRecord(step) && step.output !== undefined ? step.output : step,
  ]);
  const time = new Date();
  return {
    input: input || {},
    inputs: input || {},
    steps: steps || {},
    results: { ...recordOf(results), ...Object.fromEntries(outputs) },
    variables: variables || {},
    secrets: secrets || {},
    env: env || {},
    now: time.toISOString(),
    timestamp: time.getTime(),
    ...others,
  };
}
