/*
 * Shows the form of the app that a widget action names, filled from the clicked record, and runs
 * that app in a session of its own. Submitting starts a run and keeps its id; an effect then
 * watches the session's runs until that one settles. A completed run closes the dialog with true,
 * any other end is shown above the form. After two minutes of waiting the dialog closes without a
 * result, while the run goes on elsewhere.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, DestroyRef, computed, effect, inject, signal, untracked } from '@angular/core';

import { resolveActionValue } from '#shared/dashboards/action-value';
import type { WidgetAction } from '#shared/dashboards/definition';
import { type DataRecord, recordsOf } from '#shared/dashboards/record-value';
import type { Task } from '#shared/records/task';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { FormRuntimeComponent } from '../../../kit/form-runtime/form-runtime';
import type { FormRunPayload } from '../../../kit/form-runtime/form-session';
import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { PageStateComponent } from '../../../kit/page/page-state';
import { AppRunSessionService } from '../../../services/app-run-session';
import { AppStore } from '../../../services/app-store';
import { isSettled } from '../../../services/task-list';
import { ToastService } from '../../../services/toast';

/** How long the dialog waits for a run before it leaves it to the list of tasks. */
const PATIENCE = 120_000;

/** Runs an app on the record that was clicked. Closes with true once the run has come to a good end. */
@Component({
  selector: 'qx-app-action-dialog',
  imports: [FormRuntimeComponent, IconButtonComponent, IconComponent, PageStateComponent],
  providers: [AppRunSessionService],
  host: { class: 'qx-dialog', 'data-asks-before-loss': '' },
  template: `
    <header class="qx-dialog-header">
      <qx-icon name="apps" [size]="20" />
      <div>
        <h2>{{ app()?.name || data.action.label || 'Run App Action' }}</h2>
        <p>{{ app()?.description || 'Submit parameters to execute workflow.' }}</p>
      </div>
      <button qxIconButton="x" label="Close" [size]="16" (click)="close()"></button>
    </header>
    <div class="qx-dialog-body">
      @if (app(); as app) {
        @if (problem()) {
          <p class="qx-note qx-tone-danger" role="alert">
            <qx-icon name="alert" [size]="15" />{{ problem() }}
          </p>
        }
        <qx-form-runtime
          [stickyActions]="true"
          runningLabel="Running…"
          [appId]="app.id"
          [fields]="app.formFields"
          [layout]="app.formLayout"
          [prefill]="prefill"
          [submitting]="saving()"
          [submitLabel]="app.formLayout?.submitLabel || 'Run'"
          (input)="isTouched = true"
          (run)="submit($event)"
        />
      } @else if (loadingApp()) {
        <qx-page-state kind="loading" title="Loading application runtime..." />
      } @else {
        <qx-page-state
          kind="error"
          title="No app"
          [message]="
            data.action.targetAppId
              ? 'Application could not be found. Please configure a valid target App ID for this action.'
              : 'No app is chosen for this action. Choose one in the settings of the widget, under Actions.'
          "
          actionLabel="Close"
          (action)="close()"
        />
      }
    </div>
  `,
  styles: `
    :host {
      --form-surface: var(--qx-surface);

      width: min(44rem, calc(100vw - 2rem));
    }

    .qx-note {
      margin-bottom: var(--qx-space-4);
    }
  `,
})
export class AppActionDialogComponent {
  protected readonly data = inject<{ action: WidgetAction; row: DataRecord }>(DIALOG_DATA);
  private readonly dialog = inject(DialogRef);
  private readonly apps = inject(AppStore);
  private readonly session = inject(AppRunSessionService);
  private readonly toasts = inject(ToastService);
  private readonly confirmations = inject(ConfirmService);

  protected readonly loadingApp = signal(false);
  /**
   * Follows the store's list, so the form appears by itself once loadApps has filled it. An id
   * that is not in the list gives undefined, which the template shows as loading or as an error.
   */
  protected readonly app = computed(() => {
    const { targetAppId } = this.data.action;
    return this.apps.apps().find(({ id }) => id === targetAppId);
  });
  /**
   * Built once per dialog, so the form keeps getting the same object and token however often the
   * template is checked.
   */
  protected readonly prefill = { token: Date.now(), values: prefillOf(this.data) };
  private readonly failure = signal('');
  /**
   * The session's own error goes before that of a finished run, as the first text that is not
   * empty wins.
   */
  protected readonly problem = computed(() => this.session.error() || this.failure());
  /**
   * The run that the dialog waits for; undefined before a start and again once the run has
   * settled.
   */
  private readonly runId = signal<string | undefined>(undefined);
  /**
   * Covers the call that starts a run as well as the wait for its end, and blocks a second submit
   * meanwhile.
   */
  protected readonly saving = computed(() => this.session.starting() || Boolean(this.runId()));
  /** Something was entered that no run has taken. */
  protected isTouched = false;
  private patience: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    if (!this.app()) void this.loadApps();
    // Reduced to the id, so that a reload of the list with a new object for the same app does not
    // attach the session again.
    const appId = computed(() => this.app()?.id);
    effect(() => {
      appId();
      const app = untracked(this.app);
      if (app) untracked(() => void this.session.attach(app));
    });
    // Depends on both the runs and the awaited id, so a run that had settled before submit stored
    // its id is still noticed. finish is untracked because it reads the app, which must not become
    // a reason to run this again.
    effect(() => {
      const run = this.session.runs().find(({ id }) => id === this.runId());
      if (run && isSettled(run)) untracked(() => this.finish(run));
    });
    // A dialog closed early would otherwise still show the toast of the timer later.
    inject(DestroyRef).onDestroy(() => clearTimeout(this.patience));
  }

  /**
   * When no run comes back, what was entered still counts as unsaved and no timer starts. Once
   * there is one, the form may be closed without a question, even while the run is under way.
   */
  protected async submit({ values, attachments }: FormRunPayload): Promise<void> {
    if (this.saving()) return;
    this.failure.set('');
    const run = await this.session.start(values, attachments);
    if (!run) return;
    this.isTouched = false;
    this.runId.set(run.id);
    this.patience = setTimeout(() => {
      this.toasts.info(`${this.app()?.name} is still running`, 'Follow it on the Tasks page.');
      this.dialog.close();
    }, PATIENCE);
  }

  protected async close(): Promise<void> {
    // The question is asked only if something was entered since the last run was taken; otherwise
    // the dialog closes at once.
    const mayClose =
      !this.isTouched ||
      (await this.confirmations.confirm({
        title: 'Close the form?',
        message: 'What you have entered is not kept.',
        confirmText: 'Close',
        cancelText: 'Go on',
      }));
    if (mayClose) this.dialog.close();
  }

  private async loadApps(): Promise<void> {
    this.loadingApp.set(true);
    // Without a list there is no app, and the dialog says so.
    await this.apps.load().catch(() => undefined);
    this.loadingApp.set(false);
  }

  /**
   * Stops the timer first, so it cannot close the dialog on a run that has already ended. Dropping
   * the id ends the submitting state, which makes the form usable for another try after a failure.
   */
  private finish({ status, errorMessage }: Task): void {
    clearTimeout(this.patience);
    this.runId.set(undefined);
    if (status === 'COMPLETED') {
      this.toasts.success(`${this.app()?.name} done`);
      this.dialog.close(true);
    } else {
      this.failure.set(errorMessage || 'The app did not finish. Check the task for details.');
    }
  }
}

/** The record's fields by their names, unless the action says which one goes where. */
function prefillOf({ action, row }: { action: WidgetAction; row: DataRecord }): DataRecord {
  // Without mappings the row itself is the prefill, so its amount goes to a field named amount.
  // With even one mapping, only the mapped fields get a value.
  const mappings = recordsOf(action.parameterMappings);
  if (mappings.length === 0) return row;
  return Object.fromEntries(
    mappings.map(({ appFieldKey, contextExpression }) => [
      appFieldKey,
      resolveActionValue(contextExpression, { row }),
    ]),
  );
}
