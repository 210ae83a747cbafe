// What the editor learns about script files. Offsets count the characters of the text from 0.

export interface CodeCompletion {
  readonly name: string;
  readonly kind: string;
  readonly sortText: string;
}

/** Both are plain text. */
export interface CodeHover {
  readonly contents: string;
  readonly documentation: string;
}

export interface CodeDefinition {
  /** Relative to the workspace, with "/" between its parts; null outside of it. */
  readonly path: string | null;
  /** Both from 1. */
  readonly line: number;
  readonly character: number;
}

export interface CodeDiagnostic {
  readonly from: number;
  readonly to: number;
  readonly message: string;
  readonly severity: 'error' | 'warning' | 'info';
}
