/*
 * Checks the arguments of a tool call against the tool's schema and returns them converted to
 * their declared types. Unknown names are refused first, then the path parameters of the runtime
 * request are laid over the arguments, and only then is anything reported missing. That order lets
 * an override supply a path value that the arguments lack.
 */
import type { EndpointTool } from '#shared/connectors/endpoint-tools';
import { NonRetryableError } from '#shared/errors';

import type { ConnectorRuntimeRequest } from './runtime-request';
import { missingToolArgument, normalizeToolArgument } from './tool-arguments';

export type ToolArguments = Readonly<Record<string, unknown>>;

/** The arguments of a call in their declared types. Fails for one that is unknown or missing. */
export function givenArguments(
  { name: tool, inputSchema, http }: EndpointTool,
  given: ToolArguments,
  pathParameters: ConnectorRuntimeRequest['pathParameters'] = {},
): ReadonlyMap<string, unknown> {
  const { properties, required = [] } = inputSchema;
  const refuse = (reason: string) => new NonRetryableError(`Tool "${tool}" ${reason}.`);
  // `Object.hasOwn` keeps inherited names such as "constructor" from passing as declared ones.
  const unknown = Object.keys(given).filter((name) => !Object.hasOwn(properties, name));
  if (unknown.length > 0) throw refuse(`does not accept: ${unknown.join(', ')}`);

  const values = new Map(Object.entries(given));
  const inPath = http.parameters.filter(({ location }) => location === 'path');
  for (const [name, value] of Object.entries(pathParameters)) {
    // The name used in the path wins over an argument name, in case one parameter's name is
    // another's argument name.
    const binding =
      inPath.find((bound) => bound.name === name) ??
      inPath.find(({ argumentName }) => argumentName === name);
    if (!binding) throw refuse(`has no path parameter named "${name}"`);
    values.set(binding.argumentName, value);
  }

  const isMissing = (name: string) => missingToolArgument(values.get(name));
  // Handled apart from `required`, so that the error can name the path parameter as well as the
  // argument that fills it.
  for (const { name, argumentName } of inPath) {
    if (!isMissing(argumentName)) continue;
    const alias = argumentName === name ? '' : ` (argument "${argumentName}")`;
    throw refuse(`requires the path parameter "${name}"${alias}`);
  }
  const missing = required.filter(isMissing);
  if (missing.length > 0) throw refuse(`requires: ${missing.join(', ')}`);

  const typed = new Map<string, unknown>();
  for (const [name, value] of values) {
    const type = properties[name]?.type;
    // A field of a form that stayed empty gives an empty text, which is no number and no list.
    if (type && type !== 'string' && isMissing(name)) continue;
    typed.set(name, type ? normalizeToolArgument(name, value, type) : value);
  }
  return typed;
}
