/*
 * Checks a form that an MCP server puts to the user, once when it is asked and once when it is
 * answered. The first check refuses the whole schema by throwing; the second throws on the first
 * value that does not fit and otherwise returns the content cut down to fields the schema
 * declares. Both keep no state and read `properties` through `recordOf`.
 */
import { recordOf } from '#shared/workflow/json-value';

type Schema = Readonly<Record<string, unknown>>;

const MAX_FIELDS = 30;
const MAX_SCHEMA_LENGTH = 100_000;

/** What nobody may be asked for on behalf of a server. */
const SENSITIVE_FIELD =
  /password|passcode|secret|token|api.?key|authorization|credential|private.?key|seed|mnemonic/i;

/** Fails when a server asks for too much, or for what is nobody's business. */
export function assertSafeElicitationSchema(schema: Schema): void {
  const fields = Object.entries(recordOf(schema['properties']));
  if (fields.length > MAX_FIELDS) throw new Error('MCP elicitation requested too many fields.');
  for (const [name, field] of fields) {
    const { title, description, format } = recordOf(field);
    // The pattern is tested against name, title, description and format joined, so a harmless name
    // does not hide a label such as "API key". It matches inside words too: a field named `tokens`
    // is refused.
    const text = [name, title, description, format].map((part) => part ?? '').join(' ');
    if (SENSITIVE_FIELD.test(text)) {
      throw new Error(`MCP elicitation may not request sensitive field "${name}".`);
    }
  }
  if (JSON.stringify(schema).length > MAX_SCHEMA_LENGTH) {
    throw new Error('MCP elicitation requested too large a form.');
  }
}

/** What the user's answer holds of the form. Fails when it does not fit. */
export function validateElicitationResponse(
  schema: Schema,
  content: Readonly<Record<string, unknown>>,
): Record<string, unknown> {
  const properties = recordOf(schema['properties']);
  const given = new Map(Object.entries(content));
  const required: readonly unknown[] = Array.isArray(schema['required']) ? schema['required'] : [];
  for (const name of required) {
    const value = given.get(String(name));
    // `false` and `0` count as given; only null, undefined and the empty string do not.
    if (value == null || value === '') throw new Error(`MCP input field "${name}" is required.`);
  }
  // Names outside the schema are dropped without an error. `Object.hasOwn` keeps inherited names
  // such as `constructor` from passing as declared.
  const known = [...given].filter(([name]) => Object.hasOwn(properties, name));
  for (const [name, value] of known) {
    const fault = faultOf(value, recordOf(properties[name]));
    if (fault) throw new Error(`MCP input field "${name}" ${fault}.`);
  }
  return Object.fromEntries(known);
}

function faultOf(value: unknown, field: Schema): string | undefined {
  const { enum: choices, minLength, maxLength, minimum, maximum } = field;
  // An empty list passes, as `every` holds for it. Null in an optional field does not pass, since
  // its type is `object`.
  const isList = Array.isArray(value) && value.every((item) => typeof item === 'string');
  if (!isList && !['string', 'number', 'boolean'].includes(typeof value)) {
    return 'has an unsupported value';
  }
  if (Array.isArray(choices) && !choices.includes(value)) {
    return 'is not one of the allowed choices';
  }
  if (typeof value === 'string') {
    // Bounds are inclusive: with a `minLength` of 3, "ab" is too short and "abc" fits.
    if (typeof minLength === 'number' && value.length < minLength) return 'is too short';
    if (typeof maxLength === 'number' && value.length > maxLength) return 'is too long';
  }
  if (typeof value === 'number') {
    if (typeof minimum === 'number' && value < minimum) return 'is below the minimum';
    if (typeof maximum === 'number' && value > maximum) return 'is above the maximum';
  }
  return undefined;
}
