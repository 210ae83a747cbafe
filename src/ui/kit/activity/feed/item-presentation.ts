/*
 * Derives how a feed item looks from its data alone: icon, state, whether it starts open, and
 * badge. A command decides first, then a result, and the live flag counts when an item has
 * neither.
 */
import { AGENT_TOOLS } from '#shared/agent/agent-tools';

import type { ActivityItem } from '../../../services/live-agent-run';
import type { IconName } from '../../icon/icons';
import { runningDuration } from '../durations';

export type ItemState = 'running' | 'ok' | 'failed';

export function itemIcon({ kind, action }: ActivityItem): IconName {
  if (kind === 'command') return 'terminal';
  return action ? AGENT_TOOLS[action].icon : 'dot';
}

export function itemState({ command, result }: ActivityItem, live: boolean): ItemState {
  if (command) {
    // Null has to be caught before the comparison with 0, or a running command would count as
    // failed.
    if (command.exitCode === null) return 'running';
    return command.exitCode === 0 ? 'ok' : 'failed';
  }
  if (result) return result.ok ? 'ok' : 'failed';
  return live ? 'running' : 'ok';
}

/** Whether an item shows its details while the user has said nothing about it. */
export function opensByItself(item: ActivityItem, isLast: boolean, live: boolean): boolean {
  // Null is not 0 either, so a running command is open like a failed one, and exit code 0 closes
  // it.
  if (item.command) return item.command.exitCode !== 0;
  if (item.result) return !item.result.ok;
  return isLast && live;
}

/** How a command or a failed step went, in a few letters. */
export function itemBadge({ command, result }: ActivityItem, now: () => number): string {
  if (command) {
    const { exitCode, startedAt, durationMs } = command;
    const duration = runningDuration(durationMs ?? now() - startedAt);
    if (exitCode === null) return duration;
    return exitCode === 0 ? `✓ ${duration}` : `exit ${exitCode} · ${duration}`;
  }
  if (!result || result.ok) return '';
  // The beginning of the summary tells a skipped step from a failed one, so its wording matters
  // here.
  return result.summary.startsWith('Skipped') ? 'Skipped' : 'Failed';
}
