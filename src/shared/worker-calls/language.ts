import type {
  CodeCompletion,
  CodeDefinition,
  CodeDiagnostic,
  CodeHover,
} from '#shared/records/language';

/** A file of a task's workspace. Both paths are absolute, and the file lies in the root. */
export interface ScriptFile {
  readonly taskId: string;
  readonly root: string;
  readonly file: string;
}

/** A place in a file: an offset into the text that the editor has. */
export interface ScriptPlace extends ScriptFile {
  readonly offset: number;
}

/** Questions about script files, which can take seconds in a large project. */
export interface LanguageCalls {
  /** The text that the editor has now, saved or not. */
  update: { input: ScriptFile & { readonly content: string }; result: void };
  /** Answers whether the task's workspace has been asked about. */
  close: { input: ScriptFile; result: boolean };
  completions: { input: ScriptPlace; result: readonly CodeCompletion[] };
  hover: { input: ScriptPlace; result: CodeHover | null };
  definition: { input: ScriptPlace; result: readonly CodeDefinition[] };
  diagnostics: { input: ScriptFile; result: readonly CodeDiagnostic[] };
}
