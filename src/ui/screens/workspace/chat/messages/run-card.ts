/*
 * Derives what a card shows of one run from its message and the changed files. The events are cut
 * down to the main steps, and from these come the latest step, the number of hidden entries and
 * the outcome. While the run goes on, the status line tells the latest step; afterwards it gives
 * the result, the step count and the duration.
 */
import { Component, computed, input, output, signal } from '@angular/core';

import { counted } from '#shared/text/counted';

import { runDuration } from '../../../../kit/activity/durations';
import { IconComponent } from '../../../../kit/icon/icon';
import { LoaderComponent } from '../../../../kit/small/loader';
import { WORKING } from '../session/conversation';
import type { VibeChatMessage } from '../vibe-chat';
import { ChangedFilesComponent } from './changed-files';
import { ElapsedComponent } from './elapsed';
import type { FileChange } from './file-change';
import { RunAnswerComponent } from './run-answer';
import { RunStepComponent } from './run-step';
import { mainSteps, titleOf } from './run-steps';
import { summaryOf } from './run-summary';

/** What the agent does with one prompt, and what came of it. */
@Component({
  selector: 'qx-vibe-agent-run-card',
  imports: [
    ChangedFilesComponent,
    ElapsedComponent,
    IconComponent,
    LoaderComponent,
    RunAnswerComponent,
    RunStepComponent,
  ],
  templateUrl: './run-card.html',
  styleUrl: './run-card.css',
  host: { '[class]': 'message().status' },
})
export class VibeMessageCardComponent {
  readonly message = input.required<VibeChatMessage>();
  readonly files = input<readonly FileChange[]>([]);
  /** Opens the card, or closes it. */
  readonly toggle = output();
  readonly openFile = output<FileChange>();

  private readonly events = computed(() => this.message().events ?? []);
  private readonly steps = computed(() => mainSteps(this.events()));
  protected readonly showsAll = signal(false);
  protected readonly shown = computed(() => (this.showsAll() ? this.events() : this.steps()));
  /**
   * The steps are a filtered copy of the events, so this is never below zero: 50 events with 8
   * steps leave 42.
   */
  protected readonly hiddenCount = computed(() => this.events().length - this.steps().length);

  protected readonly isRunning = computed(() => this.message().status === 'running');
  protected readonly latest = computed(() => this.steps().at(-1));
  /**
   * Searches all events, since the steps may lack this one.
   */
  protected readonly attached = computed(() =>
    this.events().find(({ title }) => /^Attached \d+ file/.test(title)),
  );
  protected readonly summary = computed(() => summaryOf(this.message(), this.files()));

  protected readonly status = computed(() => {
    const { text } = this.message();
    if (!this.isRunning()) return this.outcome();
    const latest = this.latest();
    // Any text other than WORKING is shown as it stands. Only that placeholder gives way to the
    // latest step, if there is one.
    if (text !== WORKING || !latest) return text;
    // A step titled "Reading file" with the detail a.ts becomes "Read a.ts".
    return latest.kind === 'thought' ? 'Thinking' : `${titleOf(latest)} ${latest.detail ?? ''}`;
  });

  /** "12 steps · 48s". Runs of earlier days have lost their times. */
  private outcome(): string {
    const { status, startedAt } = this.message();
    const count = this.steps().filter(({ kind }) => kind !== 'thought').length;
    // A missing or empty time parses to NaN, and no comparison with NaN is true, so the duration
    // is then left out.
    const end = Date.parse(this.events().at(-1)?.at ?? '');
    // Parts that do not apply are falsy and are filtered out before joining: a failed run with
    // three steps and no times reads "Stopped · 3 steps".
    return [
      status === 'error' ? 'Stopped' : 'Done',
      count > 0 && counted(count, 'step'),
      startedAt && end > startedAt && runDuration(end - startedAt),
    ]
      .filter(Boolean)
      .join(' · ');
  }
}
