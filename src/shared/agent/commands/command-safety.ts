import { nodePackageManager, packageRunner } from './package-managers';
import { dangerOf } from './refused-programs';
import { SUBCOMMAND_TOOLS, subcommandTool } from './subcommand-tools';
import {
  asksVersion,
  type CommandVerdict,
  installsAdHoc,
  judgeName,
  publishes,
  safe,
  serves,
  unknown,
  unsafe,
  words,
} from './verdict';

export type { CommandVerdict } from './verdict';

/** What the "safe" policy covers, as the agent is told. */
export const SAFE_COMMANDS_SUMMARY =
  "Safe covers the project's own toolchain: build, compile, test, lint, format, package and inspect — mvn, gradle, npm/pnpm/yarn/bun (and project scripts), npx project tools, go, cargo, dotnet, python -m pytest/mypy/ruff, make, composer, bundle, swift, dart/flutter, mix, sbt, and read-only git — plus dependency restores from the manifest. Not covered: publishing or deploying, starting servers or watchers (they never exit), installing a named package ad hoc (add it to the manifest instead), machine-wide changes, network, destructive commands, and shell operators.";

/** What lets a line do more than run one program. */
export const SHELL_METACHARACTER_RE = /[;&|$(){}<>`\n\r]/;
const ENVIRONMENT_PREFIX_RE = /^[A-Za-z_][A-Za-z0-9_]*=/;

type Rule = (args: readonly string[], program: string) => CommandVerdict;

const RULES = new Map<string, Rule>([
  ...forAll('mvn mvnw', maven),
  ...forAll('gradle gradlew', gradle),
  ...forAll('npm pnpm yarn bun', (args, tool) => nodePackageManager(tool, args)),
  ...forAll('npx bunx pnpx', (args) => packageRunner('npx', args)),
  ...forAll('node', node),
  ...forAll('python python3 py', python),
  ...forAll('make gmake just task', make),
  ...Object.entries(SUBCOMMAND_TOOLS).map(([name, rules]): [string, Rule] => [
    name,
    (args, tool) => subcommandTool(tool, args, rules),
  ]),
  ...forAll('rake', () => safe("Runs the project's rake tasks.")),
  ...forAll('java javac kotlin kotlinc rustc gcc clang', compiler),
  ...forAll('ls dir pwd echo which where tree whoami uname date', (_args, program) =>
    safe(`${program} only inspects the workspace.`),
  ),
  ...forAll(
    'pytest mypy ruff black flake8 pylint isort tox nox tsc vitest jest eslint prettier phpunit rspec rubocop golangci-lint ktlint detekt checkstyle swiftlint shellcheck hadolint',
    (_args, program) => safe(`${program} tests or checks the project.`),
  ),
]);

function forAll(programs: string, rule: Rule): [string, Rule][] {
  return programs.split(' ').map((program) => [program, rule]);
}

/** Judges one command line by its text alone: it runs nothing and reads no file. */
export function classifyCommand(command: string): CommandVerdict {
  const line = command.trim();
  if (!line) return unknown('Empty command.');
  if (SHELL_METACHARACTER_RE.test(line)) {
    return unsafe(
      'It uses shell operators (&&, |, ;, $(), redirection) — run one command per action instead.',
    );
  }
  const [first = '', ...args] = line.split(/\s+/);
  if (ENVIRONMENT_PREFIX_RE.test(first)) {
    return unknown('It sets environment variables before the command.');
  }
  const program = first
    .replace(/^\.[\\/]/, '')
    .replace(/\.(?:cmd|bat|exe)$/i, '')
    .toLowerCase();
  if (program === 'docker' && args[0] === 'compose' && args[1] === 'config') {
    return safe('Validates the compose file.');
  }
  const danger = dangerOf(program);
  if (danger) return unsafe(`"${program}" ${danger}.`);
  if (program === 'bundle' && args[0] === 'exec') return classifyCommand(args.slice(1).join(' '));
  const rule = RULES.get(program);
  if (rule) return rule(args, program);
  return /phpunit$|\/rspec$/.test(program)
    ? safe(`${program} runs the project's tests.`)
    : unknown(
        `"${program}" is not one of the build, test or inspection tools this policy recognises.`,
      );
}

const MAVEN_OPTIONS_WITH_VALUE =
  '-P -pl --projects -f --file -s --settings -gs -rf -T --threads -l --log-file'.split(' ');

function maven(args: readonly string[]): CommandVerdict {
  const goals = words(args, MAVEN_OPTIONS_WITH_VALUE);
  if (goals.length === 0) {
    return asksVersion(args) ? safe('Shows the Maven version.') : unknown('Maven with no goal.');
  }
  for (const goal of goals) {
    const parts = goal.split(':');
    const name = parts.at(-1) ?? '';
    const plugin = parts.length > 1 ? parts[0] : undefined;
    if (/deploy$/i.test(name) || plugin === 'release') return publishes(`"${goal}"`);
    if (plugin && /^(?:run|start|dev|watch)$/i.test(name)) return serves(`"${goal}"`);
    if (plugin === 'exec') return unknown(`"${goal}" runs a program of the project's choosing.`);
  }
  return safe(`Maven ${goals.join(' ')} builds, tests or inspects the project.`);
}

const GRADLE_OPTIONS_WITH_VALUE =
  '-p --project-dir -x --exclude-task -b --build-file -c --settings-file -I --init-script'.split(
    ' ',
  );

function gradle(args: readonly string[]): CommandVerdict {
  if (args.includes('--continuous') || args.includes('-t')) return serves('Continuous mode');
  const tasks = words(args, GRADLE_OPTIONS_WITH_VALUE);
  if (tasks.length === 0) {
    return safe(asksVersion(args) ? 'Shows the Gradle version.' : 'Gradle with no task (help).');
  }
  for (const task of tasks) {
    const name = task.split(':').at(-1) ?? '';
    const found =
      judgeName(name, `"${task}"`) ?? (name.endsWith('Run') ? serves(`"${task}"`) : undefined);
    if (found) return found;
  }
  return safe(`Gradle ${tasks.join(' ')} builds, tests or inspects the project.`);
}

function node(args: readonly string[]): CommandVerdict {
  // Behind a script's name, the flag is the script's own.
  const script = args.findIndex((arg) => !arg.startsWith('-'));
  const own = script === -1 ? args : args.slice(0, script);
  if (own.includes('--test')) return safe("Runs the project's Node tests.");
  return asksVersion(args)
    ? safe('Shows the Node version.')
    : unknown("Runs a script of the project's choosing.");
}

const PYTHON_MODULES =
  'pytest unittest compileall mypy ruff black flake8 pylint isort pyflakes build tox nox coverage doctest py_compile'.split(
    ' ',
  );

function python([flag, name]: readonly string[]): CommandVerdict {
  if (flag && !name && asksVersion([flag])) return safe('Shows the Python version.');
  if (flag !== '-m' || !name) return unknown("Runs a Python script of the project's choosing.");
  const module = name.toLowerCase();
  if (module === 'pip') return installsAdHoc('"pip" with packages');
  if (module === 'http.server') return serves('"http.server"');
  return PYTHON_MODULES.includes(module)
    ? safe(`python -m ${module} tests or checks the project.`)
    : unknown(`python -m ${module} runs a module of the project's choosing.`);
}

const MAKE_OPTIONS_WITH_VALUE = '-f -C --file --directory -j'.split(' ');

function make(args: readonly string[], program: string): CommandVerdict {
  const targets = words(args, MAKE_OPTIONS_WITH_VALUE);
  for (const target of targets) {
    const found = judgeName(target, `The "${target}" target`);
    if (found) return found;
  }
  return safe(`${program} runs the project's ${targets.join(' ') || 'default'} target.`);
}

function compiler(args: readonly string[], program: string): CommandVerdict {
  return asksVersion(args)
    ? safe(`Shows the ${program} version.`)
    : unknown(`Runs ${program} directly rather than through the project's build.`);
}
