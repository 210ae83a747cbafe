/*
 * Shows the trial run of one task and offers to open, stop, repeat or close it. The state comes
 * from the task store, while a listener for run events keeps the last state of a run that stopped
 * without the user asking. Buttons go through the steering service, which also remembers whether
 * the user is ending the run; the listener needs that to tell both kinds of stop apart. Message,
 * output and buttons are all derived from the one resulting run.
 */
import { Component, DestroyRef, computed, inject, input, signal } from '@angular/core';

import { IPC_EVENTS } from '#shared/channels';
import type { TaskRunState } from '#shared/records/task';

import { IpcClient } from '../../../services/ipc-client';
import { TaskStore } from '../../../services/task-store';
import { IconComponent } from '../../icon/icon';
import { LoaderComponent } from '../../small/loader';
import { TaskSteering } from '../task-steering';

/** What a task made, while it is tried out: where it runs, what it writes, and its end. */
@Component({
  selector: 'qx-task-run',
  imports: [IconComponent, LoaderComponent],
  host: { role: 'region', 'aria-label': 'What this task made' },
  template: `
    @if (run(); as run) {
      <div class="line" animate.enter="enter">
        @switch (run.status) {
          @case ('starting') {
            <qx-loader [size]="14" decorative />
          }
          @case ('running') {
            <span class="dot"></span>
          }
          @case ('failed') {
            <qx-icon class="failed" name="alert" [size]="15" />
          }
          @default {
            <qx-icon name="check" [size]="15" />
          }
        }
        <p role="status">{{ message() }}</p>
        @if (run.logs.length > 0) {
          <button
            type="button"
            class="qx-button qx-button-small qx-button-ghost"
            [attr.aria-expanded]="showsOutput()"
            (click)="outputWanted.set(!showsOutput())"
          >
            Output
          </button>
        }
        @if (isOn()) {
          @if (run.url) {
            <button
              type="button"
              class="qx-button qx-button-small"
              [title]="run.url"
              (click)="steering.tryOut(taskId())"
            >
              <qx-icon name="external" [size]="14" />Open
            </button>
          }
          <button type="button" class="qx-button qx-button-small" (click)="close()">
            <qx-icon name="stop" [size]="13" />Stop
          </button>
        } @else {
          <button
            type="button"
            class="qx-button qx-button-small"
            (click)="steering.tryOut(taskId())"
          >
            <qx-icon name="retry" [size]="14" />Run again
          </button>
          <button type="button" class="qx-button qx-button-small qx-button-ghost" (click)="close()">
            Close
          </button>
        }
      </div>
      @if (showsOutput()) {
        <pre class="qx-output" tabindex="0" aria-label="Output">{{ run.logs.join('\\n') }}</pre>
      }
    }
  `,
  styleUrl: './task-run.css',
})
export class TaskRunComponent {
  readonly taskId = input.required<string>();

  private readonly store = inject(TaskStore);
  protected readonly steering = inject(TaskSteering);

  /** What ended by itself stays to be read. The store forgets it. */
  private readonly ended = signal<TaskRunState | null>(null);
  /**
   * A run in the store wins over the kept one, so a new start replaces the old end at once. The
   * kept state is matched against the task id because the input can change to another task while
   * this component lives on.
   */
  protected readonly run = computed(() => {
    const ended = this.ended();
    const current = this.store.runByTask().get(this.taskId());
    return current ?? (ended?.taskId === this.taskId() ? ended : undefined);
  });
  protected readonly isOn = computed(() =>
    ['starting', 'running'].includes(this.run()?.status ?? ''),
  );

  /** The address alone: what it carries besides opens the preview, and is for nobody to read. */
  protected readonly message = computed(() => {
    const run = this.run();
    // Parsing a malformed address would throw inside the computed value, so such a message is
    // shown unchanged, as is one without an address.
    if (!run?.url || !URL.canParse(run.url)) return run?.message ?? '';
    return run.message.replace(run.url, new URL(run.url).origin);
  });

  /**
   * Undefined until the button is clicked. From then on the user's choice overrules the default,
   * also when the status changes.
   */
  protected readonly outputWanted = signal<boolean | undefined>(undefined);
  /** Without an address, what it writes is all that there is to see. */
  protected readonly showsOutput = computed(() => {
    const run = this.run();
    if (!run || run.logs.length === 0) return false;
    // A failed run with logs and no address opens its output by itself; a running one with an
    // address keeps it folded until asked.
    return this.outputWanted() ?? (run.status !== 'starting' && !run.url);
  });

  constructor() {
    const stop = inject(IpcClient).on(IPC_EVENTS.taskRun, (run) => {
      // The id is read when an event arrives, not in the constructor, where a required input has
      // no value yet and reading it throws.
      if (run?.taskId !== this.taskId()) return;
      const wasStopped = run.status === 'stopped' && this.steering.isEnding(run.taskId);
      // Only a stop that the user did not ask for is kept. Every other state of this task clears
      // what was kept before.
      this.ended.set(run.status === 'stopped' && !wasStopped ? run : null);
    });
    // The listener would otherwise outlive the component and go on writing to its signal.
    inject(DestroyRef).onDestroy(stop);
    // A window that opens later hears of it with the next line.
    this.store.loadRuns().catch(() => undefined);
  }

  protected close(): void {
    // Clears the kept end first, so a run that is already over disappears at once. For a live one,
    // endTrial marks the id before it sends the stop, and the event that follows is therefore not
    // kept.
    this.ended.set(null);
    void this.steering.endTrial(this.taskId());
  }
}
