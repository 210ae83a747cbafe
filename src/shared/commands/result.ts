/** What every command sends back to the window that called it. */
export type CommandResult<Data = unknown> =
  | { readonly ok: true; readonly data?: Data }
  | { readonly ok: false; readonly error: CommandFailure };

export interface CommandFailure {
  /** In upper snake case, for the program that reads it. */
  readonly code: string;
  /** A sentence for the user; missing only when something threw that is no error. */
  readonly message?: string;
}
