/*
 * Shows a list of runs in a dialog and leads from a row to its task. The opener passes the texts
 * and a loader through the dialog data, so the dialog does not know whose runs they are. Loading
 * starts on construction; the three signals for runs, loading and error then drive the rows and
 * the summary line.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, computed, inject, signal } from '@angular/core';
import { Router } from '@angular/router';

import type { Task } from '#shared/records/task';
import { counted } from '#shared/text/counted';

import { failureText } from '../../../services/failure-text';
import { IconComponent } from '../../icon/icon';
import { PageStateComponent } from '../../page/page-state';
import { runPresentation } from './run-presentation';

/** What the dialog shows, and where that comes from. */
export interface RunHistoryData {
  readonly title: string;
  /** Newest first. */
  loadRuns(): Promise<readonly Task[]>;
  readonly emptyTitle: string;
  readonly emptyBody: string;
  readonly emptyHint?: string;
}

/** The runs of one workflow or app, each of which leads to its task. */
@Component({
  selector: 'qx-run-history-dialog',
  imports: [IconComponent, PageStateComponent],
  host: { class: 'qx-dialog' },
  templateUrl: './run-history-dialog.html',
  styleUrl: './run-history-dialog.css',
})
export class RunHistoryDialogComponent {
  protected readonly data = inject<RunHistoryData>(DIALOG_DATA);
  private readonly dialog = inject(DialogRef);
  private readonly router = inject(Router);

  private readonly runs = signal<readonly Task[]>([]);
  protected readonly loading = signal(true);
  protected readonly error = signal('');
  protected readonly rows = computed(() => this.runs().map(runPresentation));
  protected readonly summary = computed(() => {
    if (this.loading()) return 'Reading run history…';
    // Also reached after a failed first load, when the list is still empty and the neutral title
    // is shown.
    const { length } = this.runs();
    if (length === 0) return 'Run history';
    return `${counted(length, 'run')}, newest first`;
  });

  constructor() {
    // Nobody awaits this promise; load itself turns a rejected loader into the error text.
    void this.load();
  }

  protected async load(): Promise<void> {
    this.loading.set(true);
    this.error.set('');
    try {
      // Set after the loader has resolved, so a failed reload leaves the earlier rows in place.
      this.runs.set(await this.data.loadRuns());
    } catch (error) {
      this.error.set(failureText(error, 'Could not read this run history.'));
    } finally {
      this.loading.set(false);
    }
  }

  protected async openRun(id: string): Promise<void> {
    // Closed before navigating, so that the dialog does not stay open over the task page while the
    // route loads.
    this.close();
    await this.router.navigate(['/tasks', id]);
  }

  protected close(): void {
    this.dialog.close();
  }
}
