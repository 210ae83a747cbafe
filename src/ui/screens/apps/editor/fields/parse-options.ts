import { optionValueBeside } from './field-edits';

export interface ParsedOption {
  readonly label: string;
  readonly value: string;
  /** The value was made of the label. */
  readonly isMade: boolean;
}

/** "High: high" has two parts, "9:30" is a time. */
const PARTS = /^(.*?)(?:=|(?<!\b\d{1,2}):|:(?![0-5]\d\b))(.*)$/s;

/**
 * Options from a list such as "High: high, Medium: medium" or "High, Medium", or a line for each.
 * Those that are there already keep their values for themselves.
 */
export function parseOptions(text: string, existing: readonly string[] = []): ParsedOption[] {
  const taken = [...existing];
  const parts = text.split(/[\n,]+/).map((part) => part.trim());
  return parts.filter(Boolean).flatMap((part) => {
    const [, first = part, second = ''] = PARTS.exec(part) ?? [];
    const label = first.trim() || second.trim();
    if (!label) return [];
    const value = second.trim().replaceAll('=', ':') || optionValueBeside(label, taken);
    taken.push(value);
    return { label, value, isMade: !PARTS.test(part) };
  });
}
