/*
 * Builds the menu for a row of the task list and carries out what the user picks, for tasks and
 * schedules alike. `isSchedule` decides which of the two a row holds, and with it the store and
 * the menu items. Actions that change something mostly run inside `toasts.orTell` with a title for
 * the case that they fail, and deletions ask for confirmation first. The selection belongs to
 * `TaskListView`: it is read when a bulk deletion starts and cleared once the removals are
 * through.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, Injector, inject, signal } from '@angular/core';
import { Router } from '@angular/router';

import type { Schedule } from '#shared/records/schedule';
import type { Task } from '#shared/records/task';

import type { RecordAction, RecordActions } from '../../../kit/collection/record-actions';
import { ConfirmService } from '../../../kit/confirm/confirm';
import { isLive } from '../../../services/task-list';
import { TaskStore } from '../../../services/task-store';
import { ToastService } from '../../../services/toast';
import { StartOver } from '../dialogs/start-over';
import { ScheduleStore } from '../schedules/schedule-store';
import { TaskListView } from './task-list-view';
import { type RowType, type TaskRow, scheduleIdOf } from './task-row';

/** What the user can do with rows of the list. */
@Injectable()
export class RowActions implements RecordActions<TaskRow> {
  private readonly tasks = inject(TaskStore);
  private readonly schedules = inject(ScheduleStore);
  private readonly view = inject(TaskListView);
  private readonly confirmations = inject(ConfirmService);
  private readonly toasts = inject(ToastService);
  private readonly startOver = inject(StartOver);
  private readonly router = inject(Router);
  private readonly dialog = inject(Dialog);
  private readonly injector = inject(Injector);

  /**
   * True from the user's yes until the bulk deletion has ended. `removeSelected` does nothing
   * while it is set, so a second deletion can't start over a running one.
   */
  readonly deleting = signal(false);

  preload(): void {
    // Starts fetching the detail module without waiting for it, so that opening a task later finds
    // it loaded or on its way.
    void import('../detail/task-detail');
  }

  menuItems(row: TaskRow): readonly RecordAction[] {
    return row.isSchedule ? this.scheduleItems(row.raw) : this.taskItems(row.type, row.raw);
  }

  async open(row: TaskRow): Promise<void> {
    if (row.isSchedule) await this.openScheduleDialog('edit', row.raw);
    else await this.router.navigate(['/tasks', row.id]);
  }

  async removeSelected(): Promise<void> {
    // Read once, before the question. What the user confirms is what gets deleted, even if the
    // selection changes while the dialog is open.
    const rows = this.view.selected();
    const ids = rows.filter(({ isSchedule }) => !isSchedule).map(({ id }) => id);
    const scheduleIds = rows.filter(({ isSchedule }) => isSchedule).map(({ id }) => id);
    if (rows.length === 0 || this.deleting()) return;
    // Names only the kinds that are selected: two tasks and one schedule read "2 task(s) and 1
    // scheduled task(s)", and two tasks alone read "2 task(s)".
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
    await this.toasts.orTell('Not Everything Was Deleted', async () => {
      // Schedules go one after the other and before the tasks. If one removal rejects, the rest of
      // this callback is skipped: the tasks are not touched and the selection stays.
      for (const id of scheduleIds) await this.schedules.remove(id);
      if (ids.length > 0) await this.tasks.removeAll(ids);
      this.view.clearSelection();
      // Counts which of the asked ids are still in the store's list. If 1 of 3 is left, the error
      // says "1 of 3 tasks could not be deleted.", and throwing it inside `orTell` is what brings
      // it to the user. The selection is already cleared by then.
      const left = this.tasks.tasks().filter(({ id }) => ids.includes(id)).length;
      if (left > 0) throw new Error(`${left} of ${ids.length} tasks could not be deleted.`);
    });
    this.deleting.set(false);
  }

  private taskItems(type: RowType, task: Task): readonly RecordAction[] {
    const { id, name } = task;
    const schedule = this.scheduleOf(task);
    // Rows of any other type get no entries to continue, edit or retry.
    const canRunAgain = type === 'normal' || type === 'scheduled';
    // A task that is created but not started counts as active too. Only "Continue in workspace" is
    // disabled by this; editing and retrying stay available.
    const isActive = task.status === 'CREATED' || isLive(task);
    const again: readonly RecordAction[] = [
      {
        id: 'continue',
        label: 'Continue in workspace',
        icon: 'play',
        disabled: isActive,
        run: () => this.startOver.continue(task),
      },
      { id: 'edit', label: 'Edit task', icon: 'pencil', run: () => this.editTask(task) },
      {
        id: 'retry',
        label: 'Retry task',
        icon: 'retry',
        // The question is asked inside `orTell`, so a failure while asking is told under the same
        // title as a failed retry. A no simply ends the action.
        run: () =>
          this.toasts.orTell('Task Not Restarted', async () => {
            if (await this.startOver.isSure(task)) await this.tasks.retry(id);
          }),
      },
    ];
    // The order here is the order of the menu. The entry to pause shows only for a task whose
    // schedule is still known, and the entries to run again only for the types named above.
    return [
      {
        id: 'open-code',
        label: 'Open workspace',
        icon: 'code',
        run: () => this.router.navigate(['/tasks', id, 'workspace']),
      },
      {
        id: 'folder',
        label: 'Open output folder',
        icon: 'folder',
        run: () => this.toasts.orTell('Folder Not Opened', () => this.tasks.openWorkspace(id)),
      },
      {
        id: 'history',
        label: 'View history',
        icon: 'logs',
        run: () => this.router.navigate(['/tasks', id, 'history']),
      },
      ...(schedule ? [this.pauseItem(schedule)] : []),
      ...(canRunAgain ? again : []),
      {
        id: 'delete',
        label: 'Delete task',
        icon: 'trash',
        danger: true,
        keys: 'Delete',
        run: () =>
          this.confirmDelete(
            'Delete task?',
            `"${name}" will be removed with its steps and history. A run that is still going ends first.`,
            () => this.tasks.remove(id),
          ),
      },
    ];
  }

  private scheduleItems(schedule: Schedule): readonly RecordAction[] {
    const { id, name } = schedule;
    return [
      {
        id: 'edit',
        label: 'Edit schedule',
        icon: 'pencil',
        keys: 'Enter',
        run: () => this.openScheduleDialog('edit', schedule),
      },
      {
        id: 'copy',
        label: 'Copy schedule',
        icon: 'copy',
        // Uses the same dialog as editing. Only the mode tells it that the given schedule is to be
        // copied, not changed.
        run: () => this.openScheduleDialog('copy', schedule),
      },
      this.pauseItem(schedule),
      {
        id: 'delete',
        label: 'Delete schedule',
        icon: 'trash',
        danger: true,
        keys: 'Delete',
        run: () =>
          this.confirmDelete(
            'Delete schedule?',
            `"${name}" will start no more runs. The tasks that it started stay.`,
            () => this.schedules.remove(id),
          ),
      },
    ];
  }

  private pauseItem({ id, enabled }: Schedule): RecordAction {
    // The title, the label and the new value all come from the one `enabled` that the item was
    // built with. An enabled schedule offers "Pause schedule" and is set to false, so the item has
    // to be built anew after a switch to offer the way back.
    const title = enabled ? 'Schedule Not Paused' : 'Schedule Not Resumed';
    return {
      id: 'toggle-schedule',
      label: enabled ? 'Pause schedule' : 'Resume schedule',
      icon: 'power',
      run: () => this.toasts.orTell(title, () => this.schedules.setEnabled(id, !enabled)),
    };
  }

  private async editTask(data: Task): Promise<void> {
    // Imported on demand, so the code of the dialog is loaded only when a task is first edited.
    const { TaskEditDialogComponent } = await import('../dialogs/task-edit-dialog');
    this.dialog.open(TaskEditDialogComponent, {
      data,
      ariaLabel: 'Edit task',
      autoFocus: 'input',
    });
  }

  private async openScheduleDialog(mode: 'edit' | 'copy', schedule: Schedule): Promise<void> {
    const { ScheduleDialogComponent } = await import('../schedules/schedule-dialog');
    // Passes on the injector of this service, so the dialog can inject what is provided at this
    // level and not just in the root.
    this.dialog.open(ScheduleDialogComponent, {
      data: { mode, schedule },
      ariaLabel: 'Schedule task',
      autoFocus: 'input',
      injector: this.injector,
    });
  }

  private scheduleOf(task: Task): Schedule | undefined {
    const scheduleId = scheduleIdOf(task);
    // Gives `undefined` for a task that no schedule started, and also when its schedule is no
    // longer in the store. Either way the task's menu leaves out the entry to pause.
    return this.schedules.schedules().find(({ id }) => id === scheduleId);
  }

  private async confirmDelete(
    title: string,
    message: string,
    remove: () => Promise<void>,
  ): Promise<void> {
    const options = { title, message, confirmText: 'Delete', danger: true };
    // `remove` comes in as a function so that nothing is deleted before the user agrees. A no
    // resolves quietly, without a toast.
    if (await this.confirmations.confirm(options)) await this.toasts.orTell('Not Deleted', remove);
  }
}
