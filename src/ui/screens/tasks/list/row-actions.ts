import { Dialog } from '@angular/cdk/dialog';
import { Injectable, Injector, inject, signal } from '@angular/core';
import { Router } from '@angular/router';

import type { Schedule } from '#shared/records/schedule';
import type { Task } from '#shared/records/task';

import type { RecordActions } from '../../../kit/collection/record-actions';
import { ConfirmService } from '../../../kit/confirm/confirm';
import type { ActionMenuItem } from '../../../kit/menu/menu-entries';
import { failureText } from '../../../services/failure-text';
import { isLive } from '../../../services/task-list';
import { TaskStore } from '../../../services/task-store';
import { ToastService } from '../../../services/toast';
import { ScheduleStore } from '../schedules/schedule-store';
import { TaskListView } from './task-list-view';
import { type TaskRow, scheduleIdOf } from './task-row';

/** What the user can do with rows of the list. */
@Injectable()
export class RowActions implements RecordActions<TaskRow> {
  private readonly tasks = inject(TaskStore);
  private readonly schedules = inject(ScheduleStore);
  private readonly view = inject(TaskListView);
  private readonly confirmations = inject(ConfirmService);
  private readonly toasts = inject(ToastService);
  private readonly router = inject(Router);
  private readonly dialog = inject(Dialog);
  private readonly injector = inject(Injector);

  readonly deleting = signal(false);

  preload(): void {
    void import('../detail/task-detail');
  }

  menuItems(row: TaskRow): readonly ActionMenuItem[] {
    return row.isSchedule ? scheduleItems(row.raw) : this.taskItems(row, row.raw);
  }

  async open(row: TaskRow): Promise<void> {
    if (row.isSchedule) await this.openScheduleDialog('edit', row.raw);
    else await this.router.navigate(['/tasks', row.id]);
  }

  async run(row: TaskRow, action: string): Promise<void> {
    await (row.isSchedule ? this.runOnSchedule(row.raw, action) : this.runOnTask(row.raw, action));
  }

  async removeSelected(): Promise<void> {
    const rows = this.view.selected();
    const ids = rows.filter(({ isSchedule }) => !isSchedule).map(({ id }) => id);
    const scheduleIds = rows.filter(({ isSchedule }) => isSchedule).map(({ id }) => id);
    if (rows.length === 0 || this.deleting()) return;
    const parts = [
      ids.length > 0 && `${ids.length} task(s)`,
      scheduleIds.length > 0 && `${scheduleIds.length} scheduled task(s)`,
    ];
    const isSure = await this.confirmations.confirm({
      title: 'Delete selected items?',
      message: `Are you sure you want to permanently delete the selected ${parts.filter(Boolean).join(' and ')}? This action cannot be undone.`,
      confirmText: 'Delete All',
      danger: true,
    });
    if (!isSure) return;
    this.deleting.set(true);
    await this.orTell('Not Everything Was Deleted', async () => {
      for (const id of scheduleIds) await this.schedules.remove(id);
      if (ids.length > 0) await this.tasks.removeAll(ids);
      this.view.clearSelection();
      const left = this.tasks.tasks().filter(({ id }) => ids.includes(id)).length;
      if (left > 0) throw new Error(`${left} of ${ids.length} tasks could not be deleted.`);
    });
    this.deleting.set(false);
  }

  private taskItems({ type }: TaskRow, task: Task): readonly ActionMenuItem[] {
    const schedule = this.scheduleOf(task);
    const canRunAgain = type === 'normal' || type === 'scheduled';
    const isActive = task.status === 'CREATED' || isLive(task);
    return [
      { id: 'open-code', label: 'Open workspace', icon: 'code' },
      { id: 'folder', label: 'Open output folder', icon: 'folder' },
      { id: 'history', label: 'View history', icon: 'logs' },
      ...(schedule ? [pauseItem('toggle-schedule', schedule)] : []),
      ...(canRunAgain
        ? ([
            { id: 'continue', label: 'Continue in workspace', icon: 'play', disabled: isActive },
            { id: 'edit', label: 'Edit task', icon: 'pencil' },
            { id: 'retry', label: 'Retry task', icon: 'retry' },
          ] as const)
        : []),
      { id: 'delete', label: 'Delete task', icon: 'trash', danger: true, keys: 'Delete' },
    ];
  }

  private async runOnTask(task: Task, action: string): Promise<void> {
    const { id, name } = task;
    const schedule = this.scheduleOf(task);
    const actions: Readonly<Record<string, () => Promise<unknown>>> = {
      'open-code': () => this.router.navigate(['/tasks', id, 'workspace']),
      folder: () => this.orTell('Folder Not Opened', () => this.tasks.openWorkspace(id)),
      history: () => this.router.navigate(['/tasks', id, 'history']),
      'toggle-schedule': async () => schedule && this.toggle(schedule),
      continue: async () => {
        const { TaskContinueDialogComponent } = await import('../dialogs/task-continue-dialog');
        this.dialog.open(TaskContinueDialogComponent, {
          data: task,
          ariaLabel: 'Continue task',
          autoFocus: 'textarea',
        });
      },
      edit: async () => {
        const { TaskEditDialogComponent } = await import('../dialogs/task-edit-dialog');
        this.dialog.open(TaskEditDialogComponent, {
          data: task,
          ariaLabel: 'Edit task',
          autoFocus: 'input',
        });
      },
      retry: () => this.orTell('Task Not Restarted', () => this.tasks.retry(id)),
      delete: () =>
        this.confirmDelete(
          'Delete task?',
          `"${name}" will be removed with its steps and history. A run that is still going ends first.`,
          () => this.tasks.remove(id),
        ),
    };
    await actions[action]?.();
  }

  private async runOnSchedule(schedule: Schedule, action: string): Promise<void> {
    const { id, name } = schedule;
    const actions: Readonly<Record<string, () => Promise<unknown>>> = {
      edit: () => this.openScheduleDialog('edit', schedule),
      copy: () => this.openScheduleDialog('copy', schedule),
      toggle: () => this.toggle(schedule),
      delete: () =>
        this.confirmDelete(
          'Delete schedule?',
          `"${name}" will start no more runs. The tasks that it started stay.`,
          () => this.schedules.remove(id),
        ),
    };
    await actions[action]?.();
  }

  private async openScheduleDialog(mode: 'edit' | 'copy', schedule: Schedule): Promise<void> {
    const { ScheduleDialogComponent } = await import('../schedules/schedule-dialog');
    this.dialog.open(ScheduleDialogComponent, {
      data: { mode, schedule },
      ariaLabel: 'Schedule task',
      autoFocus: 'input',
      injector: this.injector,
    });
  }

  private scheduleOf(task: Task): Schedule | undefined {
    const scheduleId = scheduleIdOf(task);
    return this.schedules.schedules().find(({ id }) => id === scheduleId);
  }

  private toggle({ id, enabled }: Schedule): Promise<void> {
    const title = enabled ? 'Schedule Not Paused' : 'Schedule Not Resumed';
    return this.orTell(title, () => this.schedules.setEnabled(id, !enabled));
  }

  private async confirmDelete(
    title: string,
    message: string,
    remove: () => Promise<void>,
  ): Promise<void> {
    const options = { title, message, confirmText: 'Delete', danger: true };
    if (await this.confirmations.confirm(options)) await this.orTell('Not Deleted', remove);
  }

  private async orTell(title: string, work: () => Promise<unknown>): Promise<void> {
    try {
      await work();
    } catch (error) {
      this.toasts.error(title, failureText(error, 'Try again.'));
    }
  }
}

function scheduleItems(schedule: Schedule): readonly ActionMenuItem[] {
  return [
    { id: 'edit', label: 'Edit schedule', icon: 'pencil', keys: 'Enter' },
    { id: 'copy', label: 'Copy schedule', icon: 'copy' },
    pauseItem('toggle', schedule),
    { id: 'delete', label: 'Delete schedule', icon: 'trash', danger: true, keys: 'Delete' },
  ];
}

function pauseItem(id: string, { enabled }: Schedule): ActionMenuItem {
  return { id, label: enabled ? 'Pause schedule' : 'Resume schedule', icon: 'power' };
}
