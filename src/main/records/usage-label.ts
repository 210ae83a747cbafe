import { counted } from '#shared/text/counted';

/** Names that a refusal lists of each kind. */
const MAX_NAMES = 3;

/** Says what uses a record, such as "2 active apps (Invoices, Offers)". */
export function usageLabel(items: readonly { readonly name: string }[], noun: string): string {
  const count = counted(items.length, noun);
  const names = items.flatMap(({ name }) => name.trim() || []).slice(0, MAX_NAMES);
  if (names.length === 0) return count;
  const unnamed = items.length - names.length;
  return `${count} (${names.join(', ')}${unnamed > 0 ? ` and ${unnamed} more` : ''})`;
}
