import { Service, inject } from '@angular/core';

import { failureText } from '../../services/failure-text';
import { TaskStore } from '../../services/task-store';
import { ToastService } from '../../services/toast';

/** Holds and ends runs. When that fails, the user is told; nothing else has to be handled. */
@Service()
export class TaskSteering {
  private readonly tasks = inject(TaskStore);
  private readonly toasts = inject(ToastService);

  pause = (id: string) => this.tell('Task Not Paused', this.tasks.pause(id));
  resume = (id: string) => this.tell('Task Not Resumed', this.tasks.resume(id));
  cancel = (id: string) => this.tell('Task Not Cancelled', this.tasks.cancel(id));
  forceStop = (id: string) => this.tell('Task Not Stopped', this.tasks.forceStop(id));

  private async tell(title: string, command: Promise<void>): Promise<void> {
    try {
      await command;
    } catch (error) {
      this.toasts.error(title, failureText(error, 'Try again.'));
    }
  }
}
