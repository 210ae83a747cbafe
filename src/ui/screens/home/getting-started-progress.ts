import { Component, computed, effect, inject, untracked } from '@angular/core';
import { Router } from '@angular/router';

import { OPENED_FOLDER_WORKFLOW_ID } from '#shared/records/task';

import { IconComponent } from '../../kit/icon/icon';
import { IconButtonComponent } from '../../kit/icon/icon-button';
import type { Milestone } from '../../kit/tour/milestones';
import { TourStore } from '../../kit/tour/tour';
import { TourStepDriver } from '../../kit/tour/tour-step-driver';
import { TaskStore } from '../../services/task-store';

const DISMISSED = 'dashboard-getting-started:dismissed';
const COLLAPSED = 'dashboard-getting-started:collapsed';
/** Something was finished, so the list has done its work. */
const HELPED = 'dashboard-getting-started:helped';
const REOPENED = 'dashboard-getting-started:reopened';

/** The first steps with Orvane, how far the user is, and the way to each. */
@Component({
  selector: 'qx-getting-started-progress',
  imports: [IconButtonComponent, IconComponent],
  templateUrl: './getting-started-progress.html',
  styleUrl: './getting-started-progress.css',
})
export class GettingStartedProgressComponent {
  protected readonly tours = inject(TourStore);
  private readonly tasks = inject(TaskStore).tasks;
  private readonly driver = inject(TourStepDriver);
  private readonly router = inject(Router);

  /** A folder that was only opened is a task too, but no work. */
  private readonly hasFinishedWork = computed(() =>
    this.tasks().some(
      ({ status, workflowId }) =>
        status === 'COMPLETED' && workflowId !== OPENED_FOLDER_WORKFLOW_ID,
    ),
  );
  /** As it was when the page opened: the list never folds under the pointer. */
  private readonly hasHelped =
    this.tours.isCoachMarkDismissed(HELPED) || untracked(this.hasFinishedWork);
  protected readonly isCollapsed = computed(
    () =>
      this.tours.isCoachMarkDismissed(COLLAPSED) ||
      (this.hasHelped && !this.tours.isCoachMarkDismissed(REOPENED)),
  );
  /** The one to go on with. Nothing works without an agent, so that comes first. */
  protected readonly next = computed(() => {
    const open = this.tours.milestones().filter(({ completed }) => !completed);
    return open.find(({ id }) => id === 'milestone-agent') ?? open[0];
  });

  constructor() {
    effect(() => {
      if (this.hasFinishedWork()) untracked(() => this.tours.setCoachMarkDismissed(HELPED, true));
    });
  }

  protected toggleCollapse(): void {
    const collapses = !this.isCollapsed();
    this.tours.setCoachMarkDismissed(COLLAPSED, collapses);
    this.tours.setCoachMarkDismissed(REOPENED, !collapses);
  }

  protected dismiss(): void {
    this.tours.setCoachMarkDismissed(DISMISSED, true);
  }

  protected openTourHub(): void {
    this.tours.openHub();
  }

  protected actionLabel({ completed, tourCompleted }: Milestone): string {
    if (completed) return 'Done';
    return tourCompleted ? 'Finish' : 'Start';
  }

  protected onMilestoneClick({ targetTourId, tourCompleted, route }: Milestone): void {
    if (targetTourId && !tourCompleted) void this.driver.startTour(targetTourId);
    else void this.router.navigateByUrl(route === '/home' ? '/getting-started' : route);
  }
}
