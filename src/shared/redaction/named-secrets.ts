import { PAGE } from './harmless-names';

/** Values that are secret by their names, in the notations of files, commands and headers. */

/** How such names end: "DB_PASSWORD", "clientSecret", "x-api-key". */
const NAME =
  '(?:pass(?:word|wd|phrase)|[_-]pwd|secret|(?:api|access|account|private|secret)[_-]?key|secret_key_base)';
/** Tokens are also words of a text, and places in a list. */
const TOKEN = `(?<!${PAGE})token`;

/** A value without quotes. A variable, a call and a placeholder are none. */
const BARE = `[^\\s"'\`;,&|()<>{}[\\]$*]`;
const END = '(?![\\w([])';
const WITH_DIGIT = `(?=${BARE}*\\d)`;

/** What stands behind the name up to the value, and the value. */
const NOTATIONS: readonly (readonly [name: string, before: string, value: string])[] = [
  // "password": "…", also inside a text of JSON, where the quotes are escaped
  [NAME, String.raw`(\\*["'])\s*:\s*\2`, String.raw`(?!\[REDACTED)(?:(?!\2)(?:\\.|[^\n\\]))+`],
  [TOKEN, String.raw`(\\*["'])\s*:\s*\2`, String.raw`[^\s"'\\[]{12,}`],
  // password = "…"
  [
    `(?:${NAME}|${TOKEN})`,
    String.raw`\s*[:=]\s*(["'])`,
    String.raw`(?!\[REDACTED)[^\s"']{4,}(?=\2)`,
  ],
  // PASSWORD="…" and PASSWORD=…
  [`(?:${NAME}|${TOKEN})`, `=(["'])`, String.raw`(?!\[REDACTED)[^"'\n]{3,}(?=\2)`],
  [`(?:${NAME}|${TOKEN})`, '=', `${BARE}{3,}${END}`],
  // password: … and password = …, where the value is no word of a sentence or a program
  [`(?:${NAME}|${TOKEN})`, String.raw`[ \t]*[:=][ \t]+`, `${WITH_DIGIT}${BARE}{6,}${END}`],
  // --password …
  [`--[a-z-]{0,20}(?:${NAME}|${TOKEN})`, String.raw`[ \t]+["']?`, `${WITH_DIGIT}${BARE}{4,}${END}`],
];

export const NAMED_SECRETS = NOTATIONS.map(
  ([name, before, value]) => new RegExp(`(${name}${before})${value}`, 'gi'),
);
