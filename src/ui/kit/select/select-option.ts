export type HintTone = 'ok' | 'warn' | 'danger' | 'muted';

/** One entry of a drop-down choice. */
export interface SelectOption<Value = unknown> {
  /** Compared by identity with the chosen value. */
  readonly value: Value;
  readonly label: string;
  /** Neighbours with the same group stand under one heading. */
  readonly group?: string;
  /** A short text after the label. */
  readonly hint?: string;
  /** "warn" when absent. */
  readonly hintTone?: HintTone;
  /** Shown, but can't be chosen. */
  readonly disabled?: boolean;
}
