/*
 * Judges what npm, pnpm, yarn, bun and npx are asked to do by comparing the verb with fixed lists.
 * `nodePackageManager` goes from the strictest list to the mildest and returns at the first match,
 * so the order of its checks decides the verdict. Scripts go on to `nodeScript`, which judges by
 * their name, and tools go to `npxTool`, directly or through `packageRunner`. For pnpm, yarn and
 * bun, `otherVerb` sorts out the words that no list has.
 */
import {
  asksVersion,
  type CommandVerdict,
  installsAdHoc,
  isPublishName,
  judgeName,
  publishes,
  safe,
  serves,
  unknown,
  unsafe,
  words,
} from './verdict';

const list = (names: string): ReadonlySet<string> => new Set(names.split(' '));

const NODE_PUBLISH = list(
  'publish unpublish deprecate dist-tag login logout adduser owner access token team org',
);
/**
 * Compared with the lowercased verb, as the other verb lists are, so entries must be lowercase.
 */
const NODE_GLOBAL = list('link unlink config set cache');
const NODE_ADD = list('install i add update up upgrade remove rm uninstall un');
const NODE_READ_ONLY = list(
  'ls list outdated audit view info why explain config-get doctor pack root bin prefix',
);
const SCRIPT_VERBS = list('test t tst build lint typecheck check format');
/**
 * Given to `words` along with the arguments: in `npm --prefix web test`, the verb has to be `test`
 * and not `web`.
 */
const OPTIONS_WITH_VALUE = ['--prefix', '--workspace', '-w', '--filter', '-F', '--cwd', '-C'];

/** Tools of a project that its package runner finds there. */
const NPX_TOOLS = list(
  'tsc vitest jest eslint prettier playwright ng next vite nuxt astro svelte-check vue-tsc stylelint biome mocha ava cypress tsx ts-node turbo nx lerna rollup webpack esbuild swc babel knip depcheck',
);
const NPX_SERVER_SUBCOMMANDS = list('serve dev start preview watch open');
const RUNNER_FLAGS = list('--no-install --yes -y --');

/** npm, pnpm, yarn and bun */
export function nodePackageManager(tool: string, args: readonly string[]): CommandVerdict {
  const [written = '', ...others] = words(args, OPTIONS_WITH_VALUE);
  const verb = written.toLowerCase();
  const called = `"${tool} ${verb}"`;
  if (!verb) {
    return asksVersion(args)
      ? safe(`Shows the ${tool} version.`)
      : unknown(`${tool} with no command.`);
  }
  if (NODE_PUBLISH.has(verb)) return publishes(called);
  // Has to stand before the check for installs, or `npm install -g x` would count as a mere ad hoc
  // install.
  if (NODE_GLOBAL.has(verb) || args.includes('-g') || args.includes('--global')) {
    return unsafe(`${called} changes machine-wide state, not this workspace.`);
  }
  // Packages after the verb make the difference: `npm install` restores, `npm install lodash` is
  // ad hoc.
  if (NODE_ADD.has(verb)) {
    return others.length > 0
      ? installsAdHoc(`"${[tool, verb, ...others].join(' ')}"`)
      : safe(`${tool} ${verb} restores the dependencies the manifest declares.`);
  }
  if (verb === 'ci') return safe(`${tool} ci restores the dependencies the lockfile declares.`);
  if (NODE_READ_ONLY.has(verb)) return safe(`${tool} ${verb} only inspects the project.`);
  if (verb === 'run' || verb === 'run-script') {
    const [script] = others;
    return script ? nodeScript(script, tool) : safe(`${tool} run lists the project's scripts.`);
  }
  if (SCRIPT_VERBS.has(verb)) return nodeScript(verb, tool);
  // Searches for the verb as it was written. The lowercased one would not be found for `Exec`, and
  // the rest would then begin at the first argument.
  const rest = args.slice(args.indexOf(written) + 1);
  if (verb === 'exec' || verb === 'dlx' || verb === 'x') {
    return packageRunner(`${tool} ${verb}`, rest);
  }
  // npm stops here, while the other three also accept a script or tool without `run` or `exec`.
  if (tool === 'npm') return unknown(`${called} is not a build, test or inspection command.`);
  return otherVerb(tool, written, rest);
}

/** What pnpm, yarn and bun do with a word that is none of their commands. */
function otherVerb(tool: string, verb: string, rest: readonly string[]): CommandVerdict {
  // `yarn npm publish` is judged as `npm publish`, and so is refused like it.
  if (verb === 'npm') return nodePackageManager('npm', rest);
  // Drops the workspace's name: `workspace web test` becomes `test` for the same tool.
  if (verb === 'workspace') return nodePackageManager(tool, rest.slice(1));
  if (verb === 'node' || /[./\\]/.test(verb)) {
    return unknown("Runs a script of the project's choosing.");
  }
  // Without a script of that name, they run the installed tool of that name.
  return NPX_TOOLS.has(verb) || verb === 'rimraf'
    ? npxTool(verb, rest)
    : nodeScript(verb.toLowerCase(), tool);
}

/**
 * `judgeName` speaks only when the name gives cause; undefined from it means that the script may
 * run. Scripts of composer are judged here too.
 */
export const nodeScript = (name: string, runner: string): CommandVerdict =>
  judgeName(name, `The "${name}" script`) ?? safe(`${runner} runs the project's "${name}" script.`);

/** npx and its like */
export function packageRunner(runner: string, args: readonly string[]): CommandVerdict {
  // Drops the flags wherever they stand, so `vitest -- --watch` still shows its `--watch` to
  // `npxTool`.
  const [name, ...rest] = args.filter((arg) => !RUNNER_FLAGS.has(arg));
  return name ? npxTool(name, rest) : unknown(`${runner} with nothing to run.`);
}

function npxTool(name: string, args: readonly string[]): CommandVerdict {
  const tool = name.replace(/(?<=.)@[^/]*$/, '').toLowerCase();
  // `rimraf` is sent here by `otherVerb` on purpose: it is not in the list, so it is asked and not
  // taken for a script.
  if (!NPX_TOOLS.has(tool)) {
    return unknown(`"${name}" is not a known project tool; npx may download and run it.`);
  }
  // Without a subcommand `vite` is a server, even with options, while `vite build` is one only
  // with `--watch` or `-w`.
  const sub = words(args)[0]?.toLowerCase();
  const called = `"${sub ? `${tool} ${sub}` : tool}"`;
  if (sub && isPublishName(sub)) return publishes(called);
  const isServer =
    (sub ? NPX_SERVER_SUBCOMMANDS.has(sub) : tool === 'vite') ||
    args.includes('--watch') ||
    args.includes('-w');
  return isServer ? serves(called) : safe(`${tool} is one of the project's build or test tools.`);
}
