import { shorten } from '../texts';
import { staysInside } from './plain-words';
import { judgeGoals, judgeScript, judgeTargets, judgeTasks } from './task-names';
import { type CommandVerdict, installsAdHoc, safe, unknown } from './verdict';

/**
 * What a command may be given without anybody being asked, written as in a manual: options, and at
 * the end what the other words are.
 *
 * - `--all` stands alone; `--depth=` has a value behind the sign; `-n:` has one there or next to it
 * - `-#` and `-U#` end with a number
 * - `<words>` are paths, revisions or names; without any such sign, no other word may stand there
 */
export type Usage = string;

type WordRule = (words: readonly string[], called: string) => CommandVerdict;

const WORD_RULES: Readonly<Record<string, WordRule>> = {
  '<words>': (_words, called) => safe(`${called} builds, tests or inspects the project.`),
  '<script>': judgeScript,
  '<targets>': judgeTargets,
  '<tasks>': judgeTasks,
  '<goals>': judgeGoals,
  '<packages>': (words, called) =>
    words.length > 0
      ? installsAdHoc(`"${[called, ...words].join(' ')}"`)
      : safe(`${called} restores the dependencies the manifest declares.`),
};

const noWords: WordRule = (words, called) =>
  words.length > 0
    ? unknown(`"${called} ${shorten(words[0])}" may change more than it shows.`)
    : safe(`${called} builds, tests or inspects the project.`);

/** `called` is the program with its subcommand. */
export function judgeArguments(
  args: readonly string[],
  usage: Usage,
  called: string,
): CommandVerdict {
  const { words, unlisted } = readArguments(args, usage);
  const rule = usage.split(' ').at(-1) ?? '';
  const verdict = (WORD_RULES[rule] ?? noWords)(words, called);
  if (verdict.verdict !== 'safe') return verdict;
  if (unlisted !== undefined) {
    return unknown(
      `"${shorten(unlisted)}" is not among the options that "${called}" may have unasked.`,
    );
  }
  // Some programs read more options from a file named behind "@".
  const outside = words.find((word) => word.startsWith('@') || !staysInside(word));
  return outside === undefined
    ? verdict
    : unknown(`"${shorten(outside)}" may lead outside the workspace.`);
}

interface Arguments {
  readonly words: readonly string[];
  /** The first option that the usage does not have. */
  readonly unlisted?: string;
}

function readArguments(args: readonly string[], usage: Usage): Arguments {
  const words: string[] = [];
  let unlisted: string | undefined;
  for (let at = 0; at < args.length; at++) {
    const arg = args[at] ?? '';
    if (arg === '--') continue;
    if (!arg.startsWith('-')) words.push(arg);
    else {
      const length = optionLength(args, at, usage);
      if (length === 0) unlisted ??= arg;
      else at += length - 1;
    }
  }
  return { words, unlisted };
}

/** How many words a listed option takes up, with its value; 0 when it is not listed. */
export function optionLength(args: readonly string[], at: number, usage: Usage): 0 | 1 | 2 {
  const option = args[at];
  if (!option?.startsWith('-')) return 0;
  const listed = usage.split(' ');
  if (listed.includes(option) || listed.includes(option.replace(/\d+$/, '#'))) return 1;
  const [, name = option, value] = /^([^=]+)=(.*)$/.exec(option) ?? [];
  if (value !== undefined && (listed.includes(`${name}=`) || listed.includes(`${name}:`))) {
    return staysInside(value) ? 1 : 0;
  }
  if (listed.includes(`${option}:`)) {
    const next = args[at + 1];
    return next && !next.startsWith('-') && staysInside(next) ? 2 : 0;
  }
  const isShort = /^-[A-Za-z]./.test(option) && listed.includes(`${option.slice(0, 2)}:`);
  return isShort && staysInside(option.slice(2)) ? 1 : 0;
}
