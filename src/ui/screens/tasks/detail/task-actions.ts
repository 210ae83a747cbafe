import { Component, computed, inject, input } from '@angular/core';
import { RouterLink } from '@angular/router';

import type { Task } from '#shared/records/task';

import { TaskSteering } from '../../../kit/activity/task-steering';
import { ConfirmService } from '../../../kit/confirm/confirm';
import { IconComponent } from '../../../kit/icon/icon';
import { isLive } from '../../../services/task-list';
import { TaskCommands } from './task-commands';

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

  protected readonly commands = inject(TaskCommands);
  protected readonly steering = inject(TaskSteering);
  private readonly confirmations = inject(ConfirmService);

  protected readonly isActive = computed(() => isLive(this.task()));
  protected readonly isPaused = computed(() => this.task().status === 'PAUSED');

  protected async confirmForceStop({ id, name }: Task): Promise<void> {
    const isSure = await this.confirmations.confirm({
      title: 'Force stop task?',
      message: `"${name}" will be stopped immediately and active worker calls will be terminated. Use this when graceful cancel is not responding.`,
      confirmText: 'Force stop',
      danger: true,
    });
    if (isSure) await this.steering.forceStop(id);
  }
}
