import { shorten } from '../texts';
import { judgeArguments, optionLength, type Usage } from './usage';
import { asksVersion, type CommandVerdict, safe, unknown } from './verdict';

export type Refusal = (called: string) => CommandVerdict;
/** Judges what follows. `called` is all that stands before. */
export type Runner = (args: readonly string[], called: string) => CommandVerdict;

/** What is known of a program. Names that mean the same stand together: `test|t`, `mod tidy`. */
export interface Program {
  /** Options that may come before the subcommand. */
  readonly options?: Usage;
  /** What runs without asking, by subcommand. The empty name is the program by itself. */
  readonly safe?: Readonly<Record<string, Usage>>;
  /** What never runs, whatever options it has. */
  readonly refused?: Readonly<Record<string, Refusal>>;
  readonly refusedOptions?: Readonly<Record<string, Refusal>>;
  /** Subcommands that run another program. */
  readonly runs?: Readonly<Record<string, Runner>>;
  /** Judges what has none of these subcommands. */
  readonly otherwise?: Runner;
}

export function judgeProgram(
  name: string,
  program: Program,
  given: readonly string[],
): CommandVerdict {
  if (asksVersion(given)) return safe(`Shows the ${name} version.`);
  let start = 0;
  for (let length; (length = optionLength(given, start, program.options ?? ''));) start += length;
  const args = given.slice(start);
  const [verb] = args;

  const refused = find(program.refused, args);
  if (refused) return refused.value(`"${name} ${refused.names}"`);
  const separator = args.indexOf('--');
  const own = separator === -1 ? args : args.slice(0, separator);
  for (const [option, refuse] of Object.entries(program.refusedOptions ?? {})) {
    if (own.includes(option)) return refuse(`"${name} ${option}"`);
  }
  const run = find(program.runs, args);
  if (run) return run.value(args.slice(run.length), `${name} ${run.names}`.trim());
  const use = find(program.safe, args);
  if (use) return judgeArguments(args.slice(use.length), use.value, `${name} ${use.names}`.trim());
  if (program.otherwise && verb && !verb.startsWith('-')) return program.otherwise(args, name);
  return unknown(
    verb
      ? `"${name} ${shorten(verb)}" is not a build, test or inspection command.`
      : `${name} with no command.`,
  );
}

interface Found<Value> {
  readonly value: Value;
  /** As it is written in the table. */
  readonly names: string;
  /** How many words it has. */
  readonly length: number;
}

/** The entry with the most words that the arguments begin with. */
function find<Value>(
  table: Readonly<Record<string, Value>> = {},
  args: readonly string[],
): Found<Value> | undefined {
  let best: Found<Value> | undefined;
  for (const [key, value] of Object.entries(table)) {
    for (const names of key.split('|')) {
      const words = names.split(' ').filter(Boolean);
      const fits = words.every((word, at) => args[at]?.toLowerCase() === word);
      if (fits && words.length >= (best?.length ?? 0))
        best = { value, names, length: words.length };
    }
  }
  return best;
}
