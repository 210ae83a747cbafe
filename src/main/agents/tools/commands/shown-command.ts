/*
 * Reports a command to the agent's activity: its start at once, then its output and its end
 * through the two functions it returns, tied together by one id. Callers must call end themselves,
 * after a failure too.
 */
import { startOf } from '#shared/text/start-of';
import type { StepContext } from '#shared/workflow/step-context';

import { activityScope, agentActivity } from '../../activity/agent-activity';

const SHOWN_COMMAND_CHARS = 2000;

/** Shows a command to whoever watches the agent, from its start to its end. */
export function showCommand(context: StepContext, kind: 'cmd' | 'svc', command: string) {
  const scope = activityScope(context);
  const started = Date.now();
  // The random part keeps commands apart that start in the same millisecond.
  const id = `${kind}-${started.toString(36)}-${Math.random().toString(36).slice(2, 7)}`;
  const suffix = kind === 'svc' ? '  (background)' : '';
  agentActivity.emit(scope, {
    type: 'command_start',
    id,
    command: startOf(command, SHOWN_COMMAND_CHARS) + suffix,
  });
  return {
    output: (text: string) => agentActivity.commandOutput(scope, id, text),
    end: (exitCode: number) =>
      agentActivity.emit(scope, {
        type: 'command_end',
        id,
        exitCode,
        durationMs: Date.now() - started,
      }),
  };
}
