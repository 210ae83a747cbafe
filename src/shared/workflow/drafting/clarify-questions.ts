import { flagOf, isOneOf, textOf } from '#shared/workflow/drafting/loose-values';
import { isRecord, plainText, recordOf } from '#shared/workflow/json-value';

const KINDS = ['text', 'textarea', 'select'] as const;

/** What a model asks before it writes something for the user. */
export interface ClarifyQuestion {
  /** Lower-case letters, digits and underscores. The answers are sent under it. */
  readonly id: string;
  readonly label: string;
  readonly hint?: string;
  readonly placeholder?: string;
  readonly required: boolean;
  readonly kind: (typeof KINDS)[number];
  /** Of a `select` only, and there only when the model gave any. */
  readonly options?: readonly string[];
}

const MAX_QUESTIONS = 8;

/** Reads the questions out of whatever a model answered. `unless` holds where it did not say. */
export function normalizeClarifyQuestions(
  raw: unknown,
  unless: Pick<ClarifyQuestion, 'required'> = { required: true },
): ClarifyQuestion[] {
  const given = isRecord(raw) && Array.isArray(raw.questions) ? raw.questions : raw;
  const questions: ClarifyQuestion[] = [];
  for (const item of Array.isArray(given) ? given.slice(0, MAX_QUESTIONS) : []) {
    const question = recordOf(item);
    const label = firstText(question.label, question.question, question.text, question.id);
    if (!label) continue;
    const hint = textOf(question.hint).trim();
    const placeholder = textOf(question.placeholder).trim();
    const kind = textOf(question.kind).toLowerCase();
    questions.push({
      id: questionId(textOf(question.id).trim() || label, questions),
      label,
      ...(hint && { hint }),
      ...(placeholder && { placeholder }),
      required: flagOf(question.required, unless.required),
      kind: isOneOf(KINDS, kind) ? kind : 'text',
      ...(kind === 'select' &&
        Array.isArray(question.options) && {
          options: question.options.map(choiceText).filter(Boolean),
        }),
    });
  }
  return questions;
}

const firstText = (...values: readonly unknown[]): string =>
  values.map((value) => textOf(value).trim()).find(Boolean) ?? '';

/** Some models write each choice as a record of its value and its label. */
const choiceText = (choice: unknown): string =>
  plainText(isRecord(choice) ? (choice.label ?? choice.value) : choice).trim();

function questionId(name: string, earlier: readonly ClarifyQuestion[]): string {
  const position = earlier.length + 1;
  const words = name.toLowerCase().match(/[a-z0-9]+/g) ?? [`q${position}`];
  let id = words.join('_');
  while (earlier.some((question) => question.id === id)) id += `_${position}`;
  return id;
}
