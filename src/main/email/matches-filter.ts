import type { ParsedEmail } from '#shared/worker-calls/email';
import type { EmailTrigger } from '#shared/records/email-trigger';

type Filters = Pick<EmailTrigger, 'filterFrom' | 'filterSubject'>;

/** Whether a message passes both filters. An empty one lets everything pass. */
export function matchesFilter(
  { from, fromText, subject }: Pick<ParsedEmail, 'from' | 'fromText' | 'subject'>,
  { filterFrom, filterSubject }: Filters,
): boolean {
  const address = from.toLowerCase();
  return (
    someWord(filterFrom, (word) =>
      /[@.]/.test(word) ? isAddress(address, word) : fromText.toLowerCase().includes(word),
    ) && someWord(filterSubject, (word) => subject.toLowerCase().includes(word))
  );
}

function someWord(list: string, fits: (word: string) => boolean): boolean {
  const words = list
    .split(',')
    .map((word) => word.trim().toLowerCase())
    .filter(Boolean);
  return words.length === 0 || words.some(fits);
}

/**
 * Whether a word is an address, the end of one, or what stands before its "@". The name beside an
 * address is what its sender likes, and so is the beginning of a domain.
 */
function isAddress(address: string, word: string): boolean {
  if (address === word || address.startsWith(word.endsWith('@') ? word : `${word}@`)) return true;
  const ends = /^[@.]/.test(word) ? [word] : word.includes('@') ? [] : [`@${word}`, `.${word}`];
  return ends.some((end) => address.endsWith(end));
}
