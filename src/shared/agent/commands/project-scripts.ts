/** A file that says what a project's scripts run, as it was before the run of the agent and as it is. */
export interface ScriptFile {
  readonly path: string;
  readonly before: string;
  readonly now: string;
}

/** A command in a script that the agent has written. */
export interface RefusedScript {
  readonly path: string;
  readonly script: string;
  readonly command: string;
  readonly reason: string;
}

/** The files by their names, with the programs that run what is in them. */
const KINDS = {
  'package.json': /^(?:npm|pnpm|yarn|bun|run-[sp]|npm-run-all)$/i,
  'composer.json': /^composer$/i,
  makefile: /^g?make$/i,
} as const;

type Kind = keyof typeof KINDS;

const kindOf = (path: string): Kind | undefined => {
  const name = path.replace(/^.*[\\/]/, '').toLowerCase();
  return Object.keys(KINDS).find((kind): kind is Kind => kind === name);
};

export const definesScripts = (path: string): boolean => kindOf(path) !== undefined;

const INSTALLS_RE = /^(?:install|i|ci|add|update|up|upgrade|remove|rm)$/i;
/** Package managers run these by themselves. */
const RUNS_WITH_INSTALL_RE =
  /^(?:(?:pre|post)?(?:install|prepare)|prepublish|(?:pre|post)-(?:install|update|autoload)-\w+)$/;

/**
 * Finds the first command that a line would run by way of a script, and that the agent may not run
 * by itself. Scripts that the agent has left as they were run what they always did.
 */
export function findRefusedScript(
  line: string,
  files: readonly ScriptFile[],
  reasonAgainst: (command: string) => string | undefined,
  seen = new Set<string>(),
): RefusedScript | undefined {
  for (const [program = '', ...words] of commandsIn(line).map((command) => command.split(/\s+/))) {
    for (const { path, before, now } of files) {
      const kind = kindOf(path);
      if (!kind || !KINDS[kind].test(program)) continue;
      const earlier = scriptsIn(kind, before);
      for (const [script, text] of scriptsIn(kind, now)) {
        const key = `${path}\n${script}`;
        if (seen.has(key) || !isRunBy(words, script)) continue;
        seen.add(key);
        for (const command of earlier.get(script) === text ? [] : commandsIn(text)) {
          const reason = reasonAgainst(command);
          if (reason) return { path, script, command, reason };
        }
        const deeper = findRefusedScript(text, files, reasonAgainst, seen);
        if (deeper) return deeper;
      }
    }
  }
  return undefined;
}

/** `npm test` also runs "pretest" and "posttest", and `make` by itself the first target. */
function isRunBy(words: readonly string[], script: string): boolean {
  const name = script.replace(/^(?:pre|post)(?=.)/, '');
  return (
    words.some((word) => word === script || word === name) ||
    (name === 'test' && words.some((word) => /^t(?:st)?$/.test(word))) ||
    (script === '' && !words.some((word) => /^\w/.test(word))) ||
    (RUNS_WITH_INSTALL_RE.test(script) && words.some((word) => INSTALLS_RE.test(word)))
  );
}

/** The single commands of a shell's text. What stands in quotes is part of one. */
const commandsIn = (text: string): string[] =>
  text
    .replace(/"((?:\\.|[^"\\])*)"|'([^']*)'/g, (_all, double: string = '', single: string = '') =>
      `${double}${single}`.replace(/[^\w./:=,@+-]/g, '_'),
    )
    .split(/[;&|()<>`\n\r]+/)
    .map((command) => command.trim().replace(/^(?:\w+=\S*\s+)+/, ''))
    .filter(Boolean);

function scriptsIn(kind: Kind, text: string): ReadonlyMap<string, string> {
  if (kind === 'makefile') return targetsIn(text);
  try {
    const scripts: unknown = JSON.parse(text).scripts;
    const entries = Object.entries(Object(scripts)).map(([name, script]): [string, string] => [
      name,
      [script].flat().join('\n'),
    ]);
    return new Map(entries);
  } catch {
    return new Map();
  }
}

/** What the targets of a Makefile run, with those that they depend on. */
function targetsIn(text: string): ReadonlyMap<string, string> {
  const targets = new Map<string, string>();
  let names: readonly string[] = [];
  const add = (command: string) => {
    for (const name of names) targets.set(name, `${targets.get(name) ?? ''}${command}\n`);
  };
  for (const line of text.replace(/\\\r?\n/g, ' ').split(/\r?\n/)) {
    const [, target, needs = '', command = ''] =
      /^([^\s#:=][^:=]*):(?!=)([^;]*);?(.*)$/.exec(line) ?? [];
    if (line.startsWith('\t')) add(line.replace(/^[\s@+-]+/, ''));
    if (!target) continue;
    const isFirst = !targets.has('') && !target.startsWith('.');
    names = [...target.trim().split(/\s+/), ...(isFirst ? [''] : [])];
    add(
      [
        ...needs
          .split(/\s+/)
          .filter(Boolean)
          .map((need) => `make ${need}`),
        command,
      ].join('\n'),
    );
  }
  return targets;
}
