import type { z } from 'zod';

/** What a command takes and answers. The answer exists as a type only. */
export interface CommandContract<Schema extends z.ZodType | undefined, Answer> {
  /** Makes the schema of the input. It runs on the first call: a start pays for no schema. */
  readonly input?: () => Schema;
  readonly answer?: Answer;
}

/** Declares a command without input: `answers<Settings>()`. */
export function answers<Answer>(): CommandContract<undefined, Answer> {
  return {};
}

/** Declares a command with checked input: `takes(() => schema).answers<Settings>()`. */
export function takes<Schema extends z.ZodType>(input: () => Schema) {
  return { answers: <Answer>(): CommandContract<Schema, Answer> => ({ input }) };
}
