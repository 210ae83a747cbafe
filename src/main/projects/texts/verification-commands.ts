import { specLines } from './spec-lines';

const MAX_COMMANDS = 20;

const SHELLS: readonly string[] = ['', 'bash', 'sh', 'shell', 'powershell', 'cmd'];

/** The dots of `go test ./...` belong to the command. */
const SENTENCE_END = /(?:(?<![./])\.|;)$/;

/** What stands right before a command that nobody is to run. */
const REFUSAL = /(?:\b(?:not|never)|n['’]t)\s+run\s+$/i;

const VERIFICATIONS = [
  /^(?:npm|pnpm|yarn|bun)\s+(?:run\s+)?(?:test|build|check|lint|type-?check|verify)\b/i,
  /^(?:mvn|gradle|(?:\.\/)?(?:mvnw|gradlew))\b.*\b(?:test|check|build|verify)\b/i,
  /^(?:pytest|python -m pytest|go test|cargo (?:test|check)|dotnet (?:test|build))\b/i,
];

/** Whether a command only proves what was built. */
export const isVerificationCommand = (command: string): boolean =>
  VERIFICATIONS.some((pattern) => pattern.test(command));

/** The commands that must succeed before a spec is done, as it writes them. */
export function extractVerificationCommands(content: string): string[] {
  const spans = content
    .matchAll(/`([^`\r\n]{1,500})`/g)
    .filter(({ index }) => !REFUSAL.test(content.slice(Math.max(0, index - 20), index)))
    .map(([, command = '']) => command);
  const blocks = specLines(content)
    .filter(({ code }) => code !== undefined && SHELLS.includes(code))
    .map(({ text }) => text);
  const commands = new Map<string, string>();
  for (const candidate of [...spans, ...blocks]) {
    const command = candidate
      .trim()
      .replace(/^[$>]\s*/, '')
      .replace(SENTENCE_END, '');
    const key = normalizeCommand(command);
    if (!isVerificationCommand(command) || commands.has(key)) continue;
    commands.set(key, command);
    if (commands.size === MAX_COMMANDS) break;
  }
  return [...commands.values()];
}

export const normalizeCommand = (command: string): string =>
  command.trim().replace(/\s+/g, ' ').replace(SENTENCE_END, '').toLowerCase();

/** Whether a command that ran does what was asked for, also with more options or another package manager. */
export function commandSatisfies(actual: string, required: string): boolean {
  const [program, ...words] = canonicalWords(actual);
  const [wanted, ...needed] = canonicalWords(required);
  return program === wanted && needed.every((word) => words.includes(word));
}

const canonicalWords = (command: string): string[] =>
  normalizeCommand(command)
    .replace(/^\.[\\/]/, '')
    .replace(/^(mvn|gradle)w(?:\.cmd|\.bat)?(?= |$)/, '$1')
    .replace(/^(?:npm|pnpm|yarn|bun)(?: run)?(?= )/, 'npm')
    .split(' ');
