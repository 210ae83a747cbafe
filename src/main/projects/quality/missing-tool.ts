/** The runtime that Orvane can install brings these. */
export const NODE_TOOLS: readonly string[] = ['node', 'npm', 'npx', 'pnpm', 'yarn', 'bun'];

/** No package of a project brings these. */
const MACHINE_PROGRAM =
  /^(?:node|npm|npx|pnpm|yarn|bun|deno|python3?|java|mvn|gradle|go|cargo|dotnet|docker|podman|make|cmake|git|php|ruby|bash)$/;

/** The program that a command line starts. */
export const gateTool = (command: string): string =>
  command
    .trim()
    .split(/\s+/, 1)[0]
    ?.replace(/^(?:\.{1,2}[\\/])+/, '')
    .replace(/\.(?:cmd|bat|exe)$/i, '') || command;

/** What programs write when something of the machine is missing, and what that is. */
const MISSING: readonly (readonly [said: RegExp, tool: string])[] = [
  [/java_home.*(?:not defined|is not set|invalid)/i, 'JDK'],
  [/unable to locate a java runtime|no java runtime present/i, 'JDK'],
  [/docker daemon|cannot connect to the docker/i, 'Docker'],
  // What a client without the plugin makes of "docker compose config -q".
  [/'compose' is not a docker command|unknown shorthand flag: 'q' in -q/i, 'Docker Compose'],
  [/no \.net sdks were found|\.net(?: core)? sdk.*not found/i, '.NET SDK'],
  [/sdk location not found|android sdk.*not found/i, 'Android SDK'],
  [/no module named '?pytest\b/i, 'pytest'],
];

/** Only a shell says it so. A test may write ": not found" as well. */
const NOT_FOUND = [
  /^\S*sh(?:\.exe)?: ?(?:(?:line )?\d+: )?(\S+): (?:command )?not found\s*$/im,
  /^zsh:(?:\d+:)? command not found: (\S+)/im,
  /^'([^'\n]+)' is not recognized as an internal or external command/im,
];

/** The program that a shell looked for in vain. */
function programNotFound(output: string): string | undefined {
  const found = NOT_FOUND.map((pattern) => pattern.exec(output)?.[1]).find(Boolean);
  return found && gateTool(found);
}

const CANNOT_START: readonly (number | null)[] = [126, 127, 9009];

/**
 * What this machine lacks to run a command, or undefined when that is not why it failed. What the
 * packages of a project should have brought is for the agent to put right.
 */
export function missingTool(
  command: string,
  output: string,
  exitCode: number | null,
): string | undefined {
  const program = programNotFound(output);
  const tool = gateTool(command);
  if (program && program !== tool && NODE_TOOLS.includes(tool) && !MACHINE_PROGRAM.test(program)) {
    return undefined;
  }
  if (program) return program;
  const [, missing] = MISSING.find(([said]) => said.test(output)) ?? [];
  if (missing) return missing;
  const isMissing = CANNOT_START.includes(exitCode) || /could not find.*executable/i.test(output);
  return isMissing ? tool : undefined;
}
