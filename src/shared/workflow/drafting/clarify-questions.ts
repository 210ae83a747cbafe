/** What a model asks before it writes something for the user. */
export interface ClarifyQuestion {
  /** Lower-case letters, digits and underscores. The answers are sent under it. */
  readonly id: string;
  readonly label: string;
  readonly hint?: string;
  readonly placeholder?: string;
  readonly required: boolean;
  readonly kind: 'text' | 'textarea' | 'select';
  /** Of a `select` only, and there only when the model gave any. */
  readonly options?: readonly string[];
}
