import { NonRetryableError } from '#shared/errors';
import { plainText } from '#shared/workflow/json-value';

/** A JSON Schema of arguments that are all texts, as the inputs of steps are. */
export interface TextArgumentsSchema {
  readonly type: 'object';
  readonly properties: Readonly<
    Record<string, { readonly type: 'string'; readonly description: string }>
  >;
  readonly required?: readonly string[];
  readonly additionalProperties: false;
}

export interface TextArgumentsTool {
  readonly name: string;
  readonly inputSchema: TextArgumentsSchema;
}

export const textArgumentsSchema = (
  descriptions: Readonly<Record<string, string>>,
  required: readonly string[] = [],
): TextArgumentsSchema => ({
  type: 'object',
  properties: Object.fromEntries(
    Object.entries(descriptions).map(([name, description]) => [
      name,
      { type: 'string', description },
    ]),
  ),
  ...(required.length > 0 && { required }),
  additionalProperties: false,
});

/** Fails when a tool does not know an argument, or lacks one that it needs. */
export function assertTextArguments(
  { name, inputSchema: { properties, required = [] } }: TextArgumentsTool,
  given: Readonly<Record<string, unknown>>,
): void {
  const unknown = Object.keys(given).filter((key) => !Object.hasOwn(properties, key));
  if (unknown.length > 0) {
    const accepted = Object.keys(properties).join(', ') || 'no arguments';
    throw new NonRetryableError(
      `"${name}" does not accept: ${unknown.join(', ')}. Accepted: ${accepted}.`,
    );
  }
  const missing = required.filter((key) => !plainText(given[key]).trim());
  if (missing.length > 0) {
    throw new NonRetryableError(`"${name}" requires: ${missing.join(', ')}.`);
  }
}
