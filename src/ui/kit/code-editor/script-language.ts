import type {
  CodeCompletion,
  CodeDefinition,
  CodeDiagnostic,
  CodeHover,
} from '#shared/records/language';

/** What the editor asks about the script that it shows. What fails has an empty answer. */
export interface ScriptLanguage {
  /** Tells what the file holds in the editor. Everything else is answered with this text. */
  update(content: string): Promise<void>;
  completions(offset: number): Promise<readonly CodeCompletion[]>;
  hover(offset: number): Promise<CodeHover | null>;
  definition(offset: number): Promise<readonly CodeDefinition[]>;
  diagnostics(): Promise<readonly CodeDiagnostic[]>;
  close(): void;
}
