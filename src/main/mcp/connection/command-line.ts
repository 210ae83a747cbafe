import { gitCaBundlePath } from '#node/git/git-ca-bundle';

/**
 * Splits a command into its words. Quotes of either kind keep blanks in a word and are dropped; there
 * are no escapes and no variables.
 */
export function shellTokenize(command: string): [program: string, ...words: string[]] {
  const words: string[] = [];
  let word = '';
  let quote = '';
  for (const character of command) {
    const isQuote = character === '"' || character === "'";
    if (isQuote && (quote === '' || quote === character)) {
      quote = quote === '' ? character : '';
    } else if (character === ' ' && quote === '') {
      if (word) words.push(word);
      word = '';
    } else {
      word += character;
    }
  }
  if (word) words.push(word);
  const [program = '', ...others] = words;
  return [program, ...others];
}

/** Through these, a variable meant for Orvane itself would load code into every program. */
const DANGEROUS_CHILD_ENV_VARS = [
  'NODE_OPTIONS',
  'NODE_EXTRA_CA_CERTS',
  'LD_PRELOAD',
  'LD_LIBRARY_PATH',
  'DYLD_INSERT_LIBRARIES',
  'DYLD_LIBRARY_PATH',
  'PYTHONSTARTUP',
];

/**
 * The environment of a local server: ours without what endangers it, and the user's variables. It trusts
 * what this application trusts, or a company that inspects its traffic would let it load nothing.
 */
export function mcpChildEnv(
  configured: Readonly<Record<string, string>> = {},
): Record<string, string> {
  const own = Object.entries(process.env).filter(
    (entry): entry is [string, string] =>
      entry[1] !== undefined && !DANGEROUS_CHILD_ENV_VARS.includes(entry[0]),
  );
  const certificates = gitCaBundlePath();
  return {
    ...Object.fromEntries(own),
    ...(certificates && { NODE_EXTRA_CA_CERTS: certificates }),
    ...configured,
  };
}
