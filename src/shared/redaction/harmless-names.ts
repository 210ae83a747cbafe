/** Words that only resemble secrets, the place where a list goes on, and amounts of text. */
const HARMLESS = new RegExp(
  [
    'secretar(?:y|ies|iat)|passengers?|passed|passing|compass|licen[cs]e[ _-]?plates?',
    '(?:page|next|sync)[ _-]?token',
    '(?<!(?:api|access|auth|refresh|secret|session|user|device|bot)[ _-]?)tokens',
  ].join('|'),
  'gi',
);

/** The name of a field without what is no secret in it, for the patterns that look for secrets. */
export const withoutHarmlessWords = (name: string): string => name.replace(HARMLESS, '');
