/*
 * Shows the check and the trial run of one step in a card, and keeps neither result itself. Both
 * live in the injected DryRuns, and the computed signals pick out what belongs to the current
 * step. Testing and running only call that service and then scroll the card, so the template
 * follows once the service's signals change.
 */
import { Dialog } from '@angular/cdk/dialog';
import {
  Component,
  type ElementRef,
  afterRenderEffect,
  computed,
  inject,
  input,
  viewChild,
} from '@angular/core';

import type { WorkflowStep } from '#shared/workflow/definition';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import type { IconName } from '../../../kit/icon/icons';
import { CanvasView } from '../canvas/canvas-view';
import { openDebuggerDialog } from '../debugger/open-debugger';
import { numberOf } from '../editing/step-lists';
import { WorkflowEditing } from '../editing/workflow-editing';
import type { DryRunStatus } from './check-step';
import { DryRuns } from './dry-runs';

const LOOKS: Readonly<Record<DryRunStatus, { badge: string; icon: IconName; tone: string }>> = {
  pass: { badge: 'Ready', icon: 'check', tone: 'qx-tone-success' },
  warn: { badge: 'Warnings', icon: 'warning', tone: 'qx-tone-warning' },
  fail: { badge: 'Not ready', icon: 'alert', tone: 'qx-tone-danger' },
};

/** Checks a step, and runs it by itself with data that the user types, inside its card. */
@Component({
  selector: 'qx-step-dry-run',
  imports: [IconButtonComponent, IconComponent],
  host: { '(pointerdown)': '$event.stopPropagation()' },
  templateUrl: './step-dry-run.html',
  styleUrl: './step-dry-run.css',
})
export class StepDryRunComponent {
  protected readonly dryRuns = inject(DryRuns);
  private readonly view = inject(CanvasView);
  private readonly editing = inject(WorkflowEditing);
  private readonly dialog = inject(Dialog);
  private readonly body = viewChild.required<ElementRef<HTMLElement>>('body');
  /**
   * Undefined while the template renders no outcome, unlike the body, which has to be there
   * whenever it is read.
   */
  private readonly outcome = viewChild<ElementRef<HTMLElement>>('outcome');

  readonly step = input.required<WorkflowStep>();

  protected readonly looks = LOOKS;
  protected readonly number = computed(() => numberOf(this.step()));
  protected readonly dryRun = computed(() => this.dryRuns.dryRunFor(this.step()));
  protected readonly preview = computed(() => this.dryRuns.previewFor(this.step()));
  /**
   * Compares ids, so a preview that runs for another step does not make this card busy.
   */
  protected readonly isBusy = computed(() => this.dryRuns.previewBusyId() === this.step().id);

  constructor() {
    // Waits for the render because offsetTop can be measured only once the outcome stands in the
    // page. It runs again when the preview or the outcome element changes.
    afterRenderEffect(() => {
      if (!this.preview()) return;
      const outcome = this.outcome()?.nativeElement;
      // The browser itself would move the canvas as well to bring it into view.
      if (outcome) this.body().nativeElement.scrollTop = outcome.offsetTop;
    });
  }

  protected test(): void {
    this.dryRuns.testStep(this.step());
    this.body().nativeElement.scrollTop = 0;
  }

  protected async run(): Promise<void> {
    if (this.isBusy()) return;
    // Not awaited at once: a check that fails before the promise is handed back can then be
    // scrolled to immediately, and not after the whole run.
    const running = this.dryRuns.runPartialPreview(this.step());
    if (this.dryRun()?.status === 'fail') this.body().nativeElement.scrollTop = 0;
    await running;
  }

  protected async debug(): Promise<void> {
    const workflow = this.editing.workflow();
    if (workflow) await openDebuggerDialog(this.dialog, workflow, this.step().id);
  }

  protected close(): void {
    this.view.activeDryRunId.set(null);
  }
}
