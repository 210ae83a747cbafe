import { hasShellSigns, isPlainWord } from './plain-words';

const SUBCOMMAND_RE = /^\w[\w.:/@-]*$/;
/** Behind these, the next word says what runs. */
const RUNS_BY_NAME_RE =
  /^(?:(?:npm|pnpm|yarn|bun|composer) (?:run|run-script|exec|dlx|x)|(?:python[\d.]*|py) -m|(?:uv|poetry|pipenv|pipx) run|bundle exec)$/i;

/** Here that is a script of the project, whatever it is called. */
const RUNS_SCRIPT_RE = /^(?:npm|pnpm|yarn|bun|composer) run/i;

/**
 * For these, an approval without a subcommand would cover everything from tests to publishing, and
 * without the name of a script any code at all.
 */
const NEEDS_SUBCOMMAND_RE =
  /^(?:git|npm|pnpm|yarn|bun|npx|bunx|pnpx|uvx?|pipx|poetry|pipenv|bundle|cargo|composer|docker|dotnet|go|(?:ba|z|k|da|fi|c|tc)?sh|cmd|node|deno|python[\d.]*|py|perl|ruby|php|lua|osascript)$/i;

/** These run whatever they are told, or write wherever they are told. */
const NEVER_ALIKE_RE =
  /^(?:find|xargs|sed|g?awk|env|sudo|su|doas|eval|exec|nohup|nice|time|timeout|watch|parallel|busybox|powershell|pwsh|cp|mv|rm|ln|dd|tee|install|rsync|tar|unzip)$/i;

/**
 * The program of a command with its subcommand: `go run` for `go run main.go`. Undefined for a line
 * that may run something else as well, or whose beginning a shell reads in its own way.
 */
export function commandFamily(command: string): string | undefined {
  const [program = '', next = '', what = ''] = command.trim().split(/\s+/);
  if (hasShellSigns(command.trim()) || !isPlainWord(program)) return undefined;
  if (next && !isPlainWord(next)) return undefined;
  const name = program.replace(/^.*\/|\.exe$/gi, '');
  if (NEVER_ALIKE_RE.test(name)) return undefined;
  if (RUNS_BY_NAME_RE.test(`${name} ${next}`)) {
    const runsAnything = NEEDS_SUBCOMMAND_RE.test(what) || NEVER_ALIKE_RE.test(what);
    const isProgram = !RUNS_SCRIPT_RE.test(`${name} ${next}`);
    if (!SUBCOMMAND_RE.test(what) || (isProgram && runsAnything)) return undefined;
    return `${program} ${next} ${what}`;
  }
  if (SUBCOMMAND_RE.test(next)) return `${program} ${next}`;
  return NEEDS_SUBCOMMAND_RE.test(name) ? undefined : program;
}
