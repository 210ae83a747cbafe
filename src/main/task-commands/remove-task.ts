import { IPC_EVENTS } from '#shared/channels';

import { cancelVibeSession } from '../agents/chat/vibe-agentic-service';
import { recordAudit } from '../audit/audit';
import { eventBus } from '../core/event-bus';
import { taskRepo } from '../database/repos/task-repo';
import { taskQueue } from '../engine/task-queue';
import { isActive } from '../engine/live-task';
import { runService } from '../workspaces/run/run-service';

/** Deletes a task with everything that was recorded of its runs. Its folder stays. */
export function removeTask(id: string): void {
  const task = taskRepo.get(id);
  if (!task) return;
  if (isActive(task)) taskQueue.cancel(id);
  cancelVibeSession(id);
  void runService.stop(id);
  taskRepo.remove(id);
  eventBus.publish(IPC_EVENTS.taskDeleted, { id });
  recordAudit({ action: 'Task Deleted', newValue: { id, name: task.name } });
}
