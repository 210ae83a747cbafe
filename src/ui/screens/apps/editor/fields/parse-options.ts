import { optionValue } from './field-edits';

export interface ParsedOption {
  readonly label: string;
  readonly value: string;
  /** The value was made of the label. */
  readonly isMade: boolean;
}

/** Options from a list such as "High: high, Medium: medium" or "High, Medium", or a line for each. */
export const parseOptions = (text: string): ParsedOption[] =>
  text
    .split(/[\n,]+/)
    .map((part) => part.trim())
    .filter(Boolean)
    .map((part) => {
      const [first = '', ...rest] = part.split(/[:=]/);
      const [label, value] = [first.trim(), rest.join(':').trim()];
      const made = optionValue(label) || 'option';
      return { label: label || value, value: value || made, isMade: rest.length === 0 };
    })
    .filter(({ label }) => label !== '');
