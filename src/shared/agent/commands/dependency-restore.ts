/** Each restores what a manifest declares, as long as no package is named after it. */
const DEPENDENCY_RESTORE_VERBS = [
  'npm install',
  'npm i',
  'npm ci',
  'pnpm install',
  'pnpm i',
  'pnpm fetch',
  'yarn install',
  'bun install',
  'go mod download',
  'go mod tidy',
  'cargo fetch',
  'dotnet restore',
  'composer install',
  'bundle install',
  'mvn dependency:go-offline',
  'gradle dependencies',
];

const PIP_RE = /^(?:pip3?|python3? -m pip) /;
/** pip's options that name a file of requirements. */
const REQUIREMENTS_FLAGS = ['-r', '--requirement', '-c', '--constraint'];

const isOption = (word: string): boolean => word.startsWith('-');

export function isDependencyRestoreCommand(command: string): boolean {
  // The space at the end lets a verb match only as whole words: `npm i` matches `npm i ` but not
  // `npm init `.
  const line = `${command.trim().toLowerCase().replace(/\s+/g, ' ')} `;
  if (PIP_RE.test(line)) {
    const [verb, ...rest] = wordsOf(line.replace(PIP_RE, ''));
    return verb === 'install' && installsRequirements(rest);
  }
  const verb = DEPENDENCY_RESTORE_VERBS.find((known) => line.startsWith(`${known} `));
  // Any word that is not an option counts as a package, so `npm ci` passes and `npm install
  // lodash` does not.
  return verb !== undefined && wordsOf(line.slice(verb.length)).every(isOption);
}

const wordsOf = (line: string): string[] => line.split(' ').filter(Boolean);

/**
 * Each word must be an option or directly follow a requirements flag. In `-r a.txt flask`, `flask`
 * follows `a.txt`, so the command is no restore.
 */
const installsRequirements = (words: readonly string[]): boolean =>
  words.some((word) => REQUIREMENTS_FLAGS.includes(word)) &&
  words.every(
    (word, index) => isOption(word) || REQUIREMENTS_FLAGS.includes(words[index - 1] ?? ''),
  );
