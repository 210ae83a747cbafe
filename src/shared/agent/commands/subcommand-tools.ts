/*
 * Judges tools whose first word decides what they do, such as `go build` or `git push`.
 * `subcommandTool` gets the rules of one tool, asks its refusals first and its `safe` list second,
 * and answers unknown for a word in neither. Two cases look at the second word as well: scripts of
 * composer and the `pub` of dart and flutter.
 */
import { nodeScript } from './package-managers';
import {
  asksVersion,
  type CommandVerdict,
  installsAdHoc,
  isPublishName,
  publishes,
  safe,
  serves,
  unknown,
  unsafe,
  words,
} from './verdict';

interface SubcommandRules {
  /**
   * Subcommands with spaces between them, in lowercase, since the word is lowercased before it is
   * compared: `scalafmtCheck` is found as `scalafmtcheck`.
   */
  readonly safe: string;
  /**
   * Keys are single lowercase words. Each function gets the call in quotes, such as `"cargo
   * publish"`.
   */
  readonly refused?: Readonly<Record<string, (called: string) => CommandVerdict>>;
}

/**
 * The reason goes on from the quoted call and gets its full stop here: `"git clean" deletes
 * untracked files.`
 */
const because = (reason: string) => (called: string) => unsafe(`${called} ${reason}.`);

export const SUBCOMMAND_TOOLS: Readonly<Record<string, SubcommandRules>> = {
  go: {
    safe: 'build test vet fmt mod list env version doc tool',
    refused: { get: installsAdHoc, install: because('installs a program machine-wide') },
  },
  cargo: {
    safe: 'build b test t check c clippy fmt doc bench fetch tree metadata clean update verify-project version',
    refused: {
      publish: publishes,
      login: publishes,
      yank: publishes,
      owner: publishes,
      install: because('installs a program machine-wide'),
      add: installsAdHoc,
      watch: serves,
    },
  },
  dotnet: {
    safe: 'build test restore clean format pack publish list msbuild',
    refused: { watch: serves, nuget: publishes, add: installsAdHoc },
  },
  composer: {
    safe: 'install validate test dump-autoload dumpautoload run-script run show outdated audit check-platform-reqs diagnose',
    refused: {
      require: installsAdHoc,
      publish: publishes,
      global: because('changes machine-wide state'),
    },
  },
  bundle: { safe: 'install check list outdated', refused: { add: installsAdHoc } },
  swift: { safe: 'build test package' },
  dart: { safe: 'analyze test format fix pub compile' },
  flutter: { safe: 'analyze test build pub format doctor', refused: { run: serves } },
  mix: { safe: 'compile test format deps.get credo dialyzer', refused: { phx: serves } },
  sbt: {
    safe: 'compile test package clean scalafmt scalafmtcheck',
    refused: { run: serves, publish: publishes },
  },
  lein: { safe: 'test compile check uberjar deps', refused: { run: serves, deploy: publishes } },
  git: {
    safe: 'status diff log show branch rev-parse ls-files blame describe shortlog grep remote',
    refused: {
      push: publishes,
      reset: because('can discard work in the workspace'),
      clean: because('deletes untracked files'),
      'filter-branch': because('rewrites history'),
    },
  },
};

export function subcommandTool(
  tool: string,
  args: readonly string[],
  rules: SubcommandRules,
): CommandVerdict {
  const [written = '', next] = words(args);
  const sub = written.toLowerCase();
  const called = `"${tool} ${sub}"`;
  if (!sub) {
    return asksVersion(args)
      ? safe(`Shows the ${tool} version.`)
      : unknown(`${tool} with no command.`);
  }
  // Asked before the `safe` list, so a word in both would be refused.
  const refuse = rules.refused?.[sub];
  if (refuse) return refuse(called);
  // Splits the text to compare whole words; searching the text itself would also accept `tes` as a
  // part of `test`.
  if (!rules.safe.split(' ').includes(sub)) {
    return unknown(`${called} is not a build, test or inspection command.`);
  }
  // Covers `run` and `run-script`, where the next word is a script: `composer run test` is judged
  // by the name `test`. With no script given, it falls through to the verdict below.
  if (tool === 'composer' && sub.startsWith('run') && next) return nodeScript(next, tool);
  // `pub` is in the `safe` list for commands like `pub get`, so publishing through it has to be
  // caught by its second word.
  return sub === 'pub' && next && isPublishName(next)
    ? publishes(`"${tool} pub ${next}"`)
    : safe(`${tool} ${sub} builds, tests or inspects the project.`);
}
