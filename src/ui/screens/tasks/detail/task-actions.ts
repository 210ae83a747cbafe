import { Component, computed, inject, input } from '@angular/core';
import { RouterLink } from '@angular/router';

import type { Task } from '#shared/records/task';

import { TaskSteering } from '../../../kit/activity/task-steering';
import { IconComponent } from '../../../kit/icon/icon';
import type { IconName } from '../../../kit/icon/icons';
import { isLive } from '../../../services/task-list';
import { TaskStore } from '../../../services/task-store';
import { TaskCommands } from './task-commands';

interface TaskAction {
  readonly label: string;
  readonly icon: IconName;
  /** For what the label alone does not say. */
  readonly title?: string;
  readonly link?: readonly string[];
  readonly run?: () => void;
  /** Holds, ends or goes on with the run. */
  readonly steers?: boolean;
  readonly danger?: boolean;
  readonly busy?: boolean;
  readonly shown?: boolean;
}

/** What can be done with a task, at the head of its page. */
@Component({
  selector: 'qx-task-actions',
  imports: [IconComponent, RouterLink],
  host: { role: 'group', 'aria-label': 'Task actions' },
  templateUrl: './task-actions.html',
  styleUrl: './task-actions.css',
})
export class TaskActionsComponent {
  readonly task = input.required<Task>();

  private readonly store = inject(TaskStore);
  private readonly commands = inject(TaskCommands);
  private readonly steering = inject(TaskSteering);

  protected readonly actions = computed(() =>
    this.allActions().filter(({ shown }) => shown ?? true),
  );

  private allActions(): readonly TaskAction[] {
    const { commands, steering } = this;
    const task = this.task();
    const { id } = task;
    const isActive = isLive(task);
    const isPaused = task.status === 'PAUSED';
    return [
      { label: 'Back', icon: 'arrow-left', link: ['/tasks'] },
      { label: 'Open Folder', icon: 'folder-open', run: () => commands.openFolder(id) },
      { label: 'History', icon: 'history', link: ['/tasks', id, 'history'] },
      { label: 'Export Report', icon: 'download', run: () => commands.exportReport(task) },
      { label: 'Open Workspace', icon: 'code', link: ['/tasks', id, 'workspace'] },
      { label: 'Edit', icon: 'edit', run: () => commands.edit(task) },
      {
        label: 'Recover',
        icon: 'retry',
        busy: commands.recoveryBusy(),
        run: () => commands.recover(task),
      },
      {
        label: 'Run',
        icon: 'play',
        steers: true,
        title: 'Run what this task made',
        shown: !isActive && this.hasMade(task),
        run: () => steering.tryOut(id),
      },
      {
        label: 'Pause',
        icon: 'pause',
        steers: true,
        // Only a run can be held. One that waits for its turn can be cancelled.
        shown: isActive && !isPaused && task.status !== 'QUEUED',
        run: () => steering.pause(id),
      },
      {
        label: 'Cancel',
        icon: 'cancel',
        steers: true,
        shown: isActive,
        run: () => steering.cancel(id),
      },
      {
        label: 'Force Stop',
        icon: 'power',
        steers: true,
        danger: true,
        shown: isActive,
        run: () => steering.forceStop(task),
      },
      {
        label: 'Resume',
        icon: 'play',
        steers: true,
        // One that waits for an answer goes on by that.
        shown: isPaused && !this.store.pendingApprovals().has(id),
        run: () => steering.resume(id),
      },
      { label: 'Delete', icon: 'trash', danger: true, run: () => commands.confirmDelete(task) },
    ];
  }

  /** An answer in words is nothing to start. In the user's own folder there may be more than was changed. */
  private hasMade({ workspaceRoot }: Task): boolean {
    return !!workspaceRoot || (this.store.selectedFiles()?.files.length ?? 0) > 0;
  }
}
