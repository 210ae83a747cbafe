/** One entry of a drop-down choice. */
export interface SelectOption<Value = unknown> {
  /** Compared by identity with the chosen value. */
  readonly value: Value;
  readonly label: string;
  /** Neighbours with the same group stand under one heading. */
  readonly group?: string;
  /** A short text after the label. */
  readonly hint?: string;
  readonly hintTone?: 'warn' | 'info' | 'success' | 'muted';
  /** Shown, but can't be chosen. */
  readonly disabled?: boolean;
}
