import type { StepContext } from '#shared/workflow/step-context';

import { taskSnapshots } from '../../workspaces/snapshots/task-snapshots';
import type { Emit } from './progress-stream';

/** Keeps what the user has, as a way back from all that the agent will do, or says that it cannot. */
export async function takeSnapshot({ task, providers }: StepContext, emit: Emit): Promise<void> {
  const providerId = providers[0]?.id;
  const { commit, error = '' } = await taskSnapshots.take(task.id, { providerId });
  if (!commit) {
    const title = 'What the agent changes now cannot be undone as a whole.';
    emit('running', title, 'warning', error, { currentPhase: 'Snapshot', progress: 17 });
    return;
  }
  const detail = `Git commit ${commit} — revert to this point to undo all agent changes.`;
  emit('running', 'Workspace snapshot created.', 'tool', detail, {
    currentPhase: 'Snapshot',
    progress: 17,
  });
}
