/** What stands before amounts of text. "slackTokens" are keys. */
const AMOUNT =
  'max|(?<!ad)min|num|total|average|avg|estimated|used|spent|remaining|reserved|reservation|limit|budget|daily|monthly|million|new|input|output|request|response|prompt|completion|prediction|reasoning|thinking|context|window|chunk|overlap|cached?(?:[ _-]?(?:read|write))?|embedding|text|audio|image';

/** Where a list goes on, as "nextPageToken". "fb_page_token" is the key to a page. */
export const PAGE = String.raw`(?:next|prev(?:ious)?|start|first|last|current|(?<![a-z\d][ _-]?))[ _-]?page[ _-]?`;

/** Words that only resemble secrets, the place where a list goes on, and amounts of text. */
const HARMLESS = new RegExp(
  [
    'secretar(?:y|ies|iat)|passengers?|passed|passing|compass|licen[cs]e[ _-]?plates?',
    `(?:${PAGE}|(?:next|sync)[ _-]?)token`,
    `(?:^|(?:${AMOUNT})[ _-]?)tokens`,
  ].join('|'),
  'gi',
);

/** The name of a field without what is no secret in it, for the patterns that look for secrets. */
export const withoutHarmlessWords = (name: string): string => name.replace(HARMLESS, '');
