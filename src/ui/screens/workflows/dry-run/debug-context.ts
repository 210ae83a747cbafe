import type { WorkflowDebugFixture } from '#shared/records/workflow-debug';
import type { WorkflowDefinition } from '#shared/workflow/definition';
import { type JsonRecord, isRecord } from '#shared/workflow/json-value';

/** The data that a step is tried out with. */
export type DebugContext = Pick<WorkflowDebugFixture, 'input' | 'results'>;

const textOf = (context: DebugContext) => JSON.stringify(context, null, 2);

export const fixtureContext = ({ input, results }: DebugContext): string =>
  textOf({ input, results });

/** To begin with: what the workflow takes, ready to be filled in. */
export function emptyContext({ contract }: WorkflowDefinition): string {
  const params = contract.inputs.map(({ key, defaultValue }) => [key, defaultValue ?? '']);
  return textOf({ input: { message: '', params: Object.fromEntries(params) }, results: {} });
}

/** Throws a sentence for who typed the text. */
export function parseContext(text: string): DebugContext {
  const value = objectOr(JSON.parse(text), 'Debug context');
  return {
    input: objectOr(value.input ?? {}, 'Debug context input'),
    results: objectOr(value.results ?? {}, 'Debug context results'),
  };
}

function objectOr(value: unknown, name: string): JsonRecord {
  if (!isRecord(value)) throw new Error(`${name} must be a JSON object.`);
  return value;
}
