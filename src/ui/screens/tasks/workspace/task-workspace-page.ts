import { Component, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute } from '@angular/router';
import { map } from 'rxjs';

import { TaskWorkspaceComponent } from '../../workspace/task-workspace';

/** The workspace of the task that the address names. Another task gets a workspace of its own. */
@Component({
  selector: 'qx-task-workspace-page',
  imports: [TaskWorkspaceComponent],
  template: `
    @for (taskId of taskIds(); track taskId) {
      <qx-task-workspace [taskId]="taskId" />
    }
  `,
  styles: `
    :host {
      display: flex;
      flex: 1 1 0;
      min-height: 0;
    }
  `,
})
export class TaskWorkspacePageComponent {
  /** One, or none. */
  protected readonly taskIds = toSignal(
    inject(ActivatedRoute).paramMap.pipe(
      map((parameters) => [parameters.get('id') ?? ''].filter(Boolean)),
    ),
    { requireSync: true },
  );
}

export { TaskWorkspacePageComponent as default };
