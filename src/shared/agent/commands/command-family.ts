import { hasShellSigns, isPlainWord } from './plain-words';

const SUBCOMMAND_RE = /^\w[\w.:/@-]*$/;
/** Behind these, the next word says what runs. */
const RUNS_BY_NAME_RE = /^(?:npm|pnpm|yarn|bun|composer) (?:run|run-script|exec|dlx|x)$/i;

/** For these, an approval without a subcommand would cover everything from tests to publishing. */
const NEEDS_SUBCOMMAND_RE = /^(?:git|npm|pnpm|yarn|bun|cargo|composer|docker|dotnet|go)$/i;

/**
 * The program of a command with its subcommand: `go run` for `go run main.go`. Undefined for a line
 * that may run something else as well, or whose beginning a shell reads in its own way.
 */
export function commandFamily(command: string): string | undefined {
  const [program = '', next = '', name = ''] = command.trim().split(/\s+/);
  if (hasShellSigns(command.trim()) || !isPlainWord(program)) return undefined;
  if (next && !isPlainWord(next)) return undefined;
  if (!SUBCOMMAND_RE.test(next)) return NEEDS_SUBCOMMAND_RE.test(program) ? undefined : program;
  const family = `${program} ${next}`;
  if (!RUNS_BY_NAME_RE.test(family)) return family;
  return SUBCOMMAND_RE.test(name) ? `${family} ${name}` : undefined;
}
