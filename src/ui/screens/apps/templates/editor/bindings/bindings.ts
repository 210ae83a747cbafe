/** Something that can stand between the braces. */
export interface Binding {
  /**
   * The text between the braces, without the braces. `usedBindings` recognises a known entry by
   * it, character for character.
   */
  readonly token: string;
  readonly label: string;
  readonly desc: string;
  /**
   * The heading of a group in the dialog: entries with the same text here end up together.
   */
  readonly category: string;
}

/**
 * Expands short rows into entries of one category. A row without a third item uses its token as
 * label, so the row of `now` is labelled `now`, while `#if input.params.field` is labelled `#if …
 * /if`.
 */
const bindings = (
  category: string,
  rows: readonly (readonly [token: string, desc: string, label?: string])[],
): Binding[] => rows.map(([token, desc, label = token]) => ({ token, label, desc, category }));

const FIELD = 'input.params.field';
/**
 * Builds the rows that `bindings` expects, with the bare name as label. The row of `join` becomes
 * the token `join input.params.field ", "`. No space is added before `rest`, so it has to bring
 * its own.
 */
const helpers = (rows: readonly (readonly [name: string, desc: string, rest?: string])[]) =>
  rows.map(([name, desc, rest = '']) => [`${name} ${FIELD}${rest}`, desc, name] as const);

const FIXED: readonly Binding[] = [
  ...bindings('Date & Time', [
    ['now', 'Current ISO 8601 date-time string'],
    ['today', 'Current date as YYYY-MM-DD'],
    ['timestamp', 'Unix timestamp in milliseconds'],
    ['year', 'Current 4-digit year'],
    ['month', 'Current month number 01–12'],
    ['day', 'Current day of month 01–31'],
  ]),
  ...bindings('Task', [
    ['prompt', 'The original task prompt text'],
    ['task.id', 'Unique identifier of the current task'],
    ['task.status', 'Current task execution status'],
  ]),
  ...bindings('Workflow', [
    ['workflow.name', 'Name of the executing workflow'],
    ['repositoryUrl', 'Git repository URL of the workspace'],
  ]),
  ...bindings(
    'Helpers',
    helpers([
      ['uppercase', 'Convert value to UPPER CASE'],
      ['lowercase', 'Convert value to lower case'],
      ['trim', 'Remove leading and trailing whitespace'],
      ['length', 'Get array length or string character count'],
      ['join', 'Join array items with a separator string', ' ", "'],
      ['default', 'Use fallback text if value is empty', ' "Fallback"'],
      ['toJSON', 'Serialize value to a JSON string'],
      ['replace', 'Replace a substring within the value', ' "old" "new"'],
      ['first', 'Get the first item of an array'],
      ['last', 'Get the last item of an array'],
      ['encodeURIComponent', 'URL-encode the value'],
    ]),
  ),
  ...bindings('Control Flow', [
    [`#if ${FIELD}`, 'Renders block when value is truthy', '#if … /if'],
    [`#unless ${FIELD}`, 'Renders block when value is falsy', '#unless … /unless'],
    [`#each ${FIELD}`, 'Loops over every item in an array', '#each … /each'],
  ]),
];

/**
 * The spaces inside the braces are for reading only: `usedBindings` strips them, so an inserted
 * token is found again under the same text.
 */
export const syntax = (token: string): string => `{{ ${token} }}`;

/** All that can be inserted, form fields first. */
export const allBindings = (formFields: readonly string[]): Binding[] => [
  ...formFields.map((key) => ({
    token: `input.params.${key}`,
    label: key,
    desc: 'App form field — submitted by the user',
    category: 'Form Fields',
  })),
  ...FIXED,
];

/**
 * Looks through all four values of an entry, so `date` also finds everything whose category is
 * `Date & Time`. A blank search becomes an empty query, which every text contains, and returns the
 * whole list.
 */
export function searchBindings(all: readonly Binding[], search: string): readonly Binding[] {
  const query = search.trim().toLowerCase();
  return all.filter((binding) =>
    Object.values(binding).some((text: string) => text.toLowerCase().includes(query)),
  );
}

/** What a template holds already, each once. */
export function usedBindings(content: string, all: readonly Binding[]): Binding[] {
  // Captures what stands between double braces, without the outer spaces. The set drops repeats
  // and keeps the order of first use: `{{ now }} {{now}} {{ day }}` gives `now` and `day`.
  const tokens = new Set(
    [...content.matchAll(/\{\{\s*([^}]*?)\s*\}\}/g)].map(([, token = '']) => token),
  );
  // Only an exact match gets the known label and description. `uppercase input.params.city`
  // differs from the listed token with its sample field, so it becomes a `Custom` entry labelled
  // with its own text.
  return [...tokens].map(
    (token) =>
      all.find((binding) => binding.token === token) ?? {
        token,
        label: token,
        desc: 'Binding used in template content',
        category: 'Custom',
      },
  );
}
