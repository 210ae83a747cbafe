/** What stands before amounts of text. "slackTokens" are keys. */
const AMOUNT =
  'max|min|total|average|avg|used|remaining|limit|budget|new|input|output|prompt|completion|prediction|reasoning|thinking|context|cached?|text|audio|image';

/** Words that only resemble secrets, the place where a list goes on, and amounts of text. */
const HARMLESS = new RegExp(
  [
    'secretar(?:y|ies|iat)|passengers?|passed|passing|compass|licen[cs]e[ _-]?plates?',
    '(?:page|next|sync)[ _-]?token',
    `(?:^|(?:${AMOUNT})[ _-]?)tokens`,
  ].join('|'),
  'gi',
);

/** The name of a field without what is no secret in it, for the patterns that look for secrets. */
export const withoutHarmlessWords = (name: string): string => name.replace(HARMLESS, '');
