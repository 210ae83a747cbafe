/** These only look around: that something is not there is an answer, and no fault of the work. */
const LOOKS_AROUND_RE =
  /^(?:(?:cd|ls|dir|tree|which|where|type|cat|head|tail|find|grep|rg|stat|test|diff)|git (?:status|diff|log|show|branch|grep|blame|ls-files|rev-parse|describe|remote)|\S+ (?:--?version|version)$)(?=\s|$)/i;

/** Whether all programs of a command line do. */
export const looksAround = (command: string): boolean =>
  command
    .replace(/"[^"]*"|'[^']*'/g, '""')
    .split(/&&|\|\|?|[;\n]/)
    .every((part) => LOOKS_AROUND_RE.test(part.trim()));

/** How tools say that they know no such script, task or command. Nothing has run then. */
const NOTHING_RAN =
  /missing script|unknown command|script not found|(?:command|task) ["'][^"'\n]+["'] (?:not found|is not defined)|no such (?:sub)?command|no rule to make target '[^'\n]+'\. |unknown lifecycle phase/i;
const START_CHARS = 500;

const NOT_FOUND = /(\S+): (?:command )?not found$/m;

/** Whether a command that failed has shown that the work is not ready. */
export function isFailedCheck(command: string, output: string): boolean {
  const isMissing = NOT_FOUND.exec(output)?.[1] === command.trim().split(/\s/, 1)[0];
  return !looksAround(command) && !isMissing && !NOTHING_RAN.test(output.slice(0, START_CHARS));
}
