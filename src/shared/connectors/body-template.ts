import { isRecord, parseJson, plainText } from '#shared/workflow/json-value';

/**
 * The body of an endpoint is an example for whoever calls it. It is more than that when it names the
 * arguments that go into it, as in `{"variables": {"id": "{{ input.id }}"}}`.
 */

const ARGUMENT = /\{\{\s*input\.([\w-]+)\s*\}\}/g;
const ONE_ARGUMENT = new RegExp(`^\\s*${ARGUMENT.source}\\s*$`);

/** The arguments that a body names, each once. */
export function bodyTemplateArguments(template: string): string[] {
  if (parseJson(template) === undefined) return [];
  return [...new Set(Array.from(template.matchAll(ARGUMENT), ([, name = '']) => name))];
}

/** Whether a call sends the body as it is written, with its arguments filled in. */
export function isCompleteBody(template: string): boolean {
  const body = parseJson(template);
  const isGraphQl = isRecord(body) && typeof body.query === 'string' && isRecord(body.variables);
  return isGraphQl || bodyTemplateArguments(template).length > 0;
}

/** A text that is one whole argument takes its value with its type, or goes when there is none. */
export function fillBodyTemplate(template: string, valueOf: (name: string) => unknown): string {
  const filled = (text: string) => {
    const [, name] = ONE_ARGUMENT.exec(text) ?? [];
    if (name !== undefined) return valueOf(name);
    return text.replace(ARGUMENT, (_argument, part: string) => {
      const value = valueOf(part);
      return typeof value === 'object' && value !== null ? JSON.stringify(value) : plainText(value);
    });
  };
  return JSON.stringify(
    JSON.parse(template, (_key, value: unknown) =>
      typeof value === 'string' ? filled(value) : value,
    ),
  );
}
