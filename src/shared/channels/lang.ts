import { commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type {
  CodeCompletion,
  CodeDefinition,
  CodeDiagnostic,
  CodeHover,
} from '#shared/records/language';

export const events = eventGroup({});

/** Editor language intelligence for script files. */
export const commands = commandGroup('lang', {
  update: {},
  completions: {},
  hover: {},
  definition: {},
  diagnostics: {},
  close: {},
});

/** A file of a task's workspace. */
const fileSchema = () => z.object({ id: z.string(), path: z.string() });

const placeSchema = () => fileSchema().extend({ offset: z.int().min(0) });

/** Files that cannot be served have empty answers. */
export const contracts = () => ({
  /** Tells the text that a file has in the editor, saved or not. */
  update: takes(() => fileSchema().extend({ content: z.string().max(2_000_000) })).answers<{
    readonly ok: boolean;
  }>(),
  completions: takes(placeSchema).answers<readonly CodeCompletion[]>(),
  hover: takes(placeSchema).answers<CodeHover | null>(),
  definition: takes(placeSchema).answers<readonly CodeDefinition[]>(),
  diagnostics: takes(fileSchema).answers<readonly CodeDiagnostic[]>(),
  close: takes(fileSchema).answers<{ readonly ok: boolean }>(),
});
