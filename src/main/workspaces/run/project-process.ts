import { withoutTerminalOrders } from '#node/printable-text';
import { startProcess, type ProcessOutcome } from '#node/processes/start-process';
import { nativeEnvironment } from '#node/toolchains/toolchain-path';

import { installedToolchains } from '../../toolchains/installed-toolchains';

/** How long the end of a line may take to arrive. */
const LINE_PAUSE_MS = 100;
const MAX_LINE_LENGTH = 2000;

export interface ProjectCommand {
  readonly command: string;
  readonly cwd: string;
  /** Told to the process in its environment. */
  readonly port?: number;
  readonly env?: Readonly<Record<string, string>>;
  /** Gets whole lines, without colours. The last ones come before the outcome. */
  readonly onLines: (lines: readonly string[]) => void;
}

export interface ProjectProcess {
  /** Undefined when the process did not start. */
  readonly pid: number | undefined;
  readonly outcome: Promise<ProcessOutcome>;
}

/** Starts a project's command in the environment of a terminal. It ends with this process. */
export function startProjectProcess({
  command,
  cwd,
  port,
  env,
  onLines,
}: ProjectCommand): ProjectProcess {
  const readers = { stdout: lineReader(onLines), stderr: lineReader(onLines) };
  const { pid, outcome } = startProcess(command, {
    cwd,
    env: environment(port, env),
    label: 'run preview',
    capture: { push() {}, text: () => '' },
    onOutput: (text, from) => readers[from].push(text),
  });
  return {
    pid,
    outcome: outcome.then((result) => {
      for (const reader of Object.values(readers)) reader.flush();
      return result;
    }),
  };
}

const environment = (port: number | undefined, extra: ProjectCommand['env']): NodeJS.ProcessEnv =>
  nativeEnvironment(
    {
      ...extra,
      ...(port && { PORT: `${port}`, SERVER_PORT: `${port}`, HOST: '127.0.0.1', BROWSER: 'none' }),
    },
    installedToolchains(),
  );

/** Output arrives in pieces that may break anywhere: half an address would be a wrong one. */
function lineReader(onLines: ProjectCommand['onLines']) {
  let unread = '';
  let pause: NodeJS.Timeout | undefined;
  const tell = (text: string) => {
    const lines = withoutTerminalOrders(text)
      .split(/\r?\n/)
      .map((line) => line.trimEnd().slice(0, MAX_LINE_LENGTH))
      .filter(Boolean);
    if (lines.length > 0) onLines(lines);
  };
  const flush = () => {
    clearTimeout(pause);
    tell(unread);
    unread = '';
  };
  return {
    push(text: string): void {
      clearTimeout(pause);
      const end = text.lastIndexOf('\n') + 1;
      if (end > 0) {
        tell(unread + text.slice(0, end));
        unread = '';
      }
      unread += text.slice(end);
      if (unread.length > MAX_LINE_LENGTH) flush();
      pause = setTimeout(flush, LINE_PAUSE_MS).unref();
    },
    flush,
  };
}
