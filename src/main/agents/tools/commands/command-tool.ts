import { nativeEnvironment, pathVariable } from '#node/toolchains/toolchain-path';
import { truncate } from '#shared/agent/texts';
import { startOf } from '#shared/text/start-of';

import { runService } from '../../../workspaces/run/run-service';
import { logAgent } from '../../log-agent';
import { safeResolve } from '../../safe-resolve';
import type { AgentTool, ToolOutcome, ToolRun } from '../../tool';
import { observe } from '../outcome';
import { countChanges } from '../workspace-changes';
import { toolchainFolders } from './native-command';
import { exitCodeIn, runCommand } from './run-command';
import { showCommand } from './shown-command';

const MAX_LABEL_CHARS = 80;
const MAX_LOG_CHARS = 6000;

export const runCommandTool: AgentTool = async (run) => {
  const { context, action, resolveSandboxOnce } = run;
  const { command, background } = action;
  if (!command) return observe('run_command requires "command".');
  if (background) return startBackgroundService(run, command);

  logAgent(context, 'command', 'Running command', command);
  const { result: observation, edits } = await countChanges(run, () =>
    runCommand(command, folderOf(run), context, resolveSandboxOnce),
  );
  const commandExitCode = exitCodeIn(observation) ?? 1;
  logAgent(context, 'command', `Command [exit ${commandExitCode}]`, command);
  return { observation, edits, commandExitCode };
};

const folderOf = ({ root, action }: ToolRun): string => safeResolve(root, action.cwd ?? '.');

/** The service belongs to the task: it goes on after the agent has finished. */
async function startBackgroundService(run: ToolRun, command: string): Promise<ToolOutcome> {
  const { context, action, resolveSandboxOnce } = run;
  const { info, blocked } = await resolveSandboxOnce();
  if (blocked || info.mode === 'container') {
    return { ...observe(NOT_IN_CONTAINER), commandExitCode: 1 };
  }
  const cwd = folderOf(run);
  logAgent(context, 'command', 'Starting service', command);
  const shown = showCommand(context, 'svc', command);
  const environment = nativeEnvironment({}, toolchainFolders(context.settings));
  const service = await runService.startService(context.task.id, {
    command,
    cwd,
    label: startOf(command, MAX_LABEL_CHARS),
    port: action.port,
    env: { PATH: environment[pathVariable(environment)] ?? '' },
    signal: context.signal,
  });
  const { status, url, pid, message } = service;
  const log = service.logs.join('\n');
  const hasStarted = status === 'ready' || status === 'running';
  const exitCode = hasStarted ? 0 : (service.exitCode ?? 1);
  shown.output(`${log}\n${message}\n`);
  shown.end(exitCode);
  const title = hasStarted ? `Service ${status}${url ? ` at ${url}` : ''}` : FAILED_TO_START;
  logAgent(context, 'command', title, command);

  const said = {
    ready: `Service is running at ${url} (pid ${pid ?? 'unknown'}). It keeps running after you finish; check it with fetch_url.`,
    running: `${message} Check the log below; if it serves HTTP, try fetch_url on its port.`,
    exited: `${message} Fix the cause shown in the log and start it again.`,
    failed: `${message} Fix the cause shown in the log and start it again.`,
  }[status];
  const tail = truncate(log, MAX_LOG_CHARS) || '(no output)';
  return {
    observation: `${said}\n\nStartup log (tail):\n${tail}\n[exit ${exitCode}]`,
    edits: 0,
    commandExitCode: exitCode,
  };
}

const FAILED_TO_START = 'Service failed to start';
const NOT_IN_CONTAINER =
  'Background services cannot run inside the container sandbox this run requires. Build and test with run_command (without "background"), and in finish tell the user the exact command that starts the app.';
