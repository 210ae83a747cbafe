import { shorten } from '../texts';
import { BUILD_PROGRAMS } from './build-programs';
import { judgeNodeTool, NODE_PROGRAMS, PACKAGE_RUNNER } from './node-programs';
import { hasShellSigns, plainWords } from './plain-words';
import { judgeProgram, type Program } from './program';
import { PIP_ALONE, PYTHON, PYTHON_SOURCES_CHECK, PYTHON_TOOLS } from './python-programs';
import { dangerOf } from './refused-programs';
import { type CommandVerdict, safe, unknown, unsafe } from './verdict';

export type { CommandVerdict } from './verdict';

/** What the "safe" policy covers, as the agent is told. */
export const SAFE_COMMANDS_SUMMARY =
  "Safe covers the project's own toolchain: build, compile, test, lint, format, package and inspect — mvn, gradle, npm/pnpm/yarn/bun (and project scripts), npx project tools, go, cargo, dotnet, python -m pytest/mypy/ruff, make, composer, bundle, swift, dart/flutter, mix, sbt, and read-only git — plus dependency restores from the manifest. Not covered: publishing or deploying, starting servers or watchers (they never exit), installing a named package ad hoc (add it to the manifest instead), machine-wide changes, network, destructive commands, and shell operators.";

const PROGRAMS = new Map<string, Program>(
  Object.entries({
    ...BUILD_PROGRAMS,
    ...NODE_PROGRAMS,
    ...PYTHON_TOOLS,
    'npx|bunx|pnpx': PACKAGE_RUNNER,
    'python|python3|py': PYTHON,
    'pip|pip3': PIP_ALONE,
  }).flatMap(([names, program]) => names.split('|').map((name) => [name, program] as const)),
);

/** Checks that Orvane finds for projects, with signs that no other command may have. */
const OWN_CHECKS = ['python', 'python3'].map((python) => `${python} ${PYTHON_SOURCES_CHECK}`);

/** A project's own tools lie here. Any other program with a folder is one that nobody knows. */
const TOOL_FOLDER_RE = /^(?:\.\/)?(?:vendor\/bin|node_modules\/\.bin|bin|\.?venv\/bin)\//;
const WRAPPER_RE = /^\.\/(?=(?:mvnw|gradlew)(?:\.cmd|\.bat)?$)/i;

/**
 * Judges one command line by its text alone: it runs nothing and reads no file. Safe is only what
 * stands in the tables, down to its options, in words that a shell cannot read otherwise.
 */
export function classifyCommand(command: string): CommandVerdict {
  const line = command.trim();
  if (!line) return unknown('Empty command.');
  if (OWN_CHECKS.includes(line)) return safe("Compiles the project's Python sources.");
  if (hasShellSigns(line)) {
    return unknown(
      'It uses shell operators (&&, |, ;, $(), redirection), so it can do more than its first words say.',
    );
  }
  const words = plainWords(line);
  if (!words) {
    return unknown('It has quotes, wildcards or other signs that a shell reads in its own way.');
  }
  const [first = '', ...args] = words;
  return first.includes('=')
    ? unknown('It sets environment variables before the command.')
    : judgeWords(first, args);
}

function judgeWords(first: string, args: readonly string[]): CommandVerdict {
  const name = first
    .replace(WRAPPER_RE, '')
    .replace(TOOL_FOLDER_RE, '')
    .replace(/\.(?:cmd|bat|exe)$/i, '')
    .toLowerCase();
  if (name === 'bundle' && args[0] === 'exec') {
    const [tool, ...rest] = args.slice(1);
    return tool ? judgeWords(tool, rest) : unknown('bundle exec with nothing to run.');
  }
  const program = PROGRAMS.get(name);
  const danger = dangerOf(name);
  if (danger) {
    const known = program && judgeProgram(name, program, args);
    return known?.verdict === 'safe' ? known : unsafe(`"${name}" ${danger}.`);
  }
  if (program) return judgeProgram(name, program, args);
  return (
    judgeNodeTool(name, args) ??
    unknown(
      `"${shorten(name)}" is not one of the build, test or inspection tools this policy recognises.`,
    )
  );
}
