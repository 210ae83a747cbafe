const SUBCOMMAND_RE = /^\w[\w.:/@-]*$/;

/** The program of a command with its subcommand: `go run` for `go run main.go`. */
export function commandFamily(command: string): string {
  const [program = '', next = ''] = command.trim().split(/\s+/);
  return SUBCOMMAND_RE.test(next) ? `${program} ${next}` : program;
}
