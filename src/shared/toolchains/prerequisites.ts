/*
 * Turns the name of a missing tool, or a build output that reports one, into a guide for
 * installing it. A name is lowered and looked up in a fixed list of families, whose functions then
 * build the steps and the check for that tool and platform. An output is first searched for a
 * report of a missing command, and the name found there takes the same path. The resulting block
 * is plain data until it is rendered as text.
 */
import type { PrerequisiteBlock } from '#shared/worker-calls/build';

/** The setup guides for tools that a build needs and the machine lacks. */

const DETECTED_CHARS = 1000;

/**
 * Tools that share one guide. The names in `tools` have to be in lower case and without an
 * extension, because the lookup compares them exactly with a lowered name.
 */
interface ToolFamily {
  readonly tools: readonly string[];
  readonly title: string;
  readonly verify: (tool: string, windows: boolean) => string;
  /**
   * The steps carry no numbers, since rendering adds them. They are built on demand, which also
   * lets the list below use `restartLine` before that constant is set.
   */
  readonly steps: (tool: string, windows: boolean) => readonly string[];
  /** Why the model is not asked to mend the build. */
  readonly reason: string;
}

/** A family with the same guide for all of its tools. */
const family = (
  label: string,
  title: string,
  tools: readonly string[],
  verifyCommand: string,
  install: (windows: boolean) => readonly string[],
): ToolFamily => ({
  tools,
  title,
  // The check is the same whichever tool is missing: for composer it is still "php -v".
  verify: () => verifyCommand,
  // The restart stands between installing and checking, because a running process keeps the PATH
  // it was started with.
  steps: (_tool, windows) => [
    ...install(windows),
    restartLine(windows),
    `Open a terminal and run: ${verifyCommand}`,
  ],
  reason: `Orvane stopped before AI repair because the ${label} toolchain must be installed on the machine, not by the model.`,
});

/**
 * What Corepack is asked to prepare. A tool without an entry here gets no Corepack step.
 */
const COREPACK_VERSIONS: Readonly<Record<string, string>> = { pnpm: 'latest', yarn: 'stable' };

/**
 * The first family that lists a tool wins, so a name added to a second one would have no effect
 * there.
 */
const FAMILIES: readonly ToolFamily[] = [
  {
    tools: ['npm', 'npx', 'node', 'pnpm', 'yarn'],
    title: 'Node.js toolchain required',
    verify: (tool) => `${tool} -v`,
    // For yarn this gives four steps, ending with "corepack prepare yarn@stable"; for npm the
    // version is undefined and three steps remain.
    steps(tool, windows) {
      const version = COREPACK_VERSIONS[tool];
      return [
        windows
          ? 'Install Node.js LTS from https://nodejs.org/en/download'
          : 'Install Node.js LTS using your OS package manager or https://nodejs.org/en/download',
        restartLine(windows),
        windows ? 'Open a terminal and run: node -v' : 'Run: node -v',
        ...(version
          ? [`Run: corepack enable && corepack prepare ${tool}@${version} --activate`]
          : []),
      ];
    },
    reason:
      'Orvane stopped before AI repair because installing local build tools must be done on the machine, not by the model.',
  },
  {
    tools: ['python', 'python3', 'pip', 'pip3'],
    title: 'Python toolchain required',
    // The check follows the platform and not the missing tool: a missing pip on Linux is verified
    // with "python3 --version".
    verify: (_tool, windows) => (windows ? 'python --version' : 'python3 --version'),
    steps: (_tool, windows) =>
      windows
        ? [
            'Install Python from https://www.python.org/downloads/ and enable "Add python.exe to PATH".',
            restartLine(true),
            'Open a terminal and run: python --version',
            'Run: python -m pip --version',
          ]
        : [
            'Install Python 3 and pip using your OS package manager.',
            restartLine(false),
            'Run: python3 --version',
            'Run: python3 -m pip --version',
          ],
    reason:
      'Orvane stopped before AI repair because Python installation is a machine prerequisite.',
  },
  {
    tools: ['java', 'javac', 'mvn', 'gradle'],
    title: 'Java toolchain required',
    verify: (tool) => (tool === 'java' ? 'java -version' : `${tool} -v`),
    // Neither argument is used, so the guide reads the same on all platforms.
    steps: () => [
      'Install a current JDK, such as Eclipse Temurin LTS from https://adoptium.net',
      'Set JAVA_HOME to the installed JDK directory.',
      'Add the JDK bin directory to PATH.',
      restartLine(true),
    ],
    reason:
      'Orvane stopped before AI repair because Java build tooling must be installed locally first.',
  },
  family('Go', 'Go toolchain required', ['go'], 'go version', () => [
    'Install Go from https://go.dev/dl/',
  ]),
  family('Rust', 'Rust toolchain required', ['cargo', 'rustc', 'rustup'], 'cargo --version', () => [
    'Install Rust via https://rustup.rs (it installs cargo + rustc).',
  ]),
  family('.NET', '.NET SDK required', ['dotnet'], 'dotnet --version', () => [
    'Install the .NET SDK from https://dotnet.microsoft.com/download',
  ]),
  family('PHP', 'PHP toolchain required', ['php', 'composer'], 'php -v', (windows) => [
    windows
      ? 'Install PHP from https://windows.php.net/download/ (and Composer from https://getcomposer.org).'
      : 'Install PHP and Composer using your OS package manager (or https://getcomposer.org).',
  ]),
  family(
    'Ruby',
    'Ruby toolchain required',
    ['ruby', 'bundle', 'bundler', 'gem', 'rake'],
    'ruby -v',
    (windows) => [
      windows
        ? 'Install Ruby+Devkit from https://rubyinstaller.org'
        : 'Install Ruby using your OS package manager or a version manager (rbenv/rvm).',
      'Run: gem install bundler',
    ],
  ),
];

export const restartLine = (windows: boolean): string =>
  windows
    ? 'Close and reopen Orvane so it receives the updated PATH.'
    : 'Restart Orvane so it receives the updated PATH.';

/** The tool that a command line starts with, in lower case. */
export function commandTool(commandLine: string): string {
  // Only one of the three groups is filled. The last one also matches nothing at all, so an empty
  // line gives an empty name, and a quote that is never closed is read as part of a plain word.
  const [, inDouble, inSingle, word] =
    /^(?:"([^"]*)"|'([^']*)'|(\S*))/.exec(commandLine.trim()) ?? [];
  // An empty pair of quotes gives an empty string, which `??` keeps, where `||` would go on to the
  // next group.
  return toolName(inDouble ?? inSingle ?? word ?? '');
}

/**
 * Removes one extension at the end and leaves folders alone: "C:\tools\NPM.cmd" becomes
 * "c:\tools\npm".
 */
const toolName = (written: string): string =>
  written.replace(/\.(?:cmd|exe|bat)$/i, '').toLowerCase();

/** What to tell the user when a tool is missing. Undefined for tools without a guide. */
export function prerequisiteForTool(
  tool: string,
  detectedFrom: string,
  platform: string,
): PrerequisiteBlock | undefined {
  // Only the case is evened out here. An extension or a folder in the name would make the lookup
  // fail, so callers have to pass the bare name.
  const name = tool.toLowerCase();
  const windows = platform === 'win32';
  const found = FAMILIES.find(({ tools }) => tools.includes(name));
  return (
    found && {
      kind: 'missing_tool',
      tool: name,
      title: found.title,
      summary: `The build needs ${name}, but it is not available on this machine PATH.`,
      detectedFrom,
      installSteps: found.steps(name, windows),
      verifyCommand: found.verify(name, windows),
      tokenSavingReason: found.reason,
    }
  );
}

/** How a missing command is reported: by Windows, bash, smaller shells, and Node. */
const NOT_FOUND =
  /'([^'\r\n]+)' is not recognized|(?<![\w.-])([\w.-]{1,100}): command not found|(?:\bsh|: \d+): ([\w.-]+): not found|spawn ([\w.-]+) ENOENT/i;

/** The guide for the first command that an output reports as missing. */
export function prerequisiteFromOutput(
  output: string,
  platform: string,
): PrerequisiteBlock | undefined {
  // Each way of reporting has a group of its own, and the one that matched is the only one filled:
  // "spawn java ENOENT" fills the fourth. The search stops at the earliest report, even if that
  // tool has no guide and a later one would.
  const name = NOT_FOUND.exec(output)?.slice(1).find(Boolean);
  // Windows may report "NPM.CMD", which is listed as npm, so the extension goes first. Of the
  // output, only the beginning is kept in the block.
  return name === undefined
    ? undefined
    : prerequisiteForTool(toolName(name), output.slice(0, DETECTED_CHARS), platform);
}

/** The guide as the text that a blocked task shows. */
export function renderPrerequisite(block: PrerequisiteBlock): string {
  // `detectedFrom` is left out of the text, so whoever wants to show the source has to take it
  // from the block.
  return [
    block.title,
    '',
    block.summary,
    '',
    'Setup guide:',
    ...block.installSteps.map((step, index) => `${index + 1}. ${step}`),
    '',
    `Verify with: ${block.verifyCommand}`,
    '',
    block.tokenSavingReason,
  ].join('\n');
}
