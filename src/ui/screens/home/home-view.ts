/*
 * Gathers what the home page shows from the stores of tasks, projects, workflows, apps and
 * knowledge. loadHome() starts all the loads at once, and the computed signals follow the stores
 * from then on, also when these change later. Only the onboarding state and the project states are
 * kept here, as copies of the last answer. Part of the page can fail without taking the rest
 * along.
 */
import { Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { OnboardingState } from '#shared/records/onboarding';

import { TourStore } from '../../kit/tour/tour';
import { DOMAIN_STORES } from '../../services/domain-stores';
import { IpcClient } from '../../services/ipc-client';
import { type ProjectStates, ProjectStore } from '../../services/project-store';
import { TaskStore } from '../../services/task-store';
import { ToastService } from '../../services/toast';
import { MetricsStore } from '../../shell/status/metrics-store';
import { continueWorkingOn } from './continue-working';

/** What the home page makes of the window's stores. All of it follows them. */
@Injectable()
export class HomeView {
  private readonly ipc = inject(IpcClient);
  private readonly metrics = inject(MetricsStore);
  private readonly tasks = inject(TaskStore);
  private readonly projects = inject(ProjectStore);
  private readonly stores = inject(DOMAIN_STORES);
  private readonly tours = inject(TourStore);
  private readonly toasts = inject(ToastService);

  readonly loading = signal(true);
  /** The figures or the tasks could not be loaded the last time. */
  readonly partialFailure = signal(false);
  readonly onboardingStatus = signal<OnboardingState | null>(null);
  /**
   * Empty until the states have arrived. Until then continueWorking describes a project by its
   * status alone.
   */
  private readonly projectStates = signal<ProjectStates>({});

  /**
   * Failures may carry other statuses too, and only FAILED counts here. With three such and more
   * on record than are loaded, failedCount reads 3+.
   */
  readonly failedRecently = computed(
    () => this.tasks.failures().filter(({ status }) => status === 'FAILED').length,
  );
  /** As it is shown: of many failures, only the latest are known. */
  readonly failedCount = computed(
    () => `${this.failedRecently()}${this.tasks.hasMoreFailures() ? '+' : ''}`,
  );
  /**
   * Counts the entries of the collection by its size, so it is a number of waiting runs only as
   * far as each run has one entry.
   */
  readonly pendingApprovalCount = computed(() => this.tasks.pendingApprovals().size);
  readonly needsAttention = computed(
    () => this.pendingApprovalCount() > 0 || this.failedRecently() > 0,
  );
  readonly continueWorking = computed(() =>
    continueWorkingOn({
      projects: this.projects.masterProjects(),
      projectStates: this.projectStates(),
      tasks: this.tasks.tasks(),
      workflows: this.stores.workflows.workflows(),
      apps: this.stores.apps.apps(),
      documents: this.stores.knowledge.documents(),
    }),
  );
  /** The way to the first steps, for whoever has put their checklist away. */
  readonly showGettingStarted = computed(() => {
    // Undefined while the onboarding state is unknown or could not be fetched, and then the link
    // stays hidden.
    const progress = this.onboardingStatus()?.progress;
    if (!progress || progress === 'completed' || progress === 'skipped') return false;
    // A setup in progress shows the link only once the milestone panel is gone, so the two do not
    // stand side by side.
    return !this.tours.showsMilestonePanel();
  });

  async loadHome(): Promise<void> {
    this.loading.set(true);
    // The names take the first two outcomes, so the metrics and the tasks must stay at the front
    // of the list. The others may fail without a message: their stores or signals then keep what
    // they had.
    const [metrics, tasks] = await Promise.allSettled([
      this.metrics.load(),
      this.tasks.load(),
      this.stores.workflows.load(),
      this.stores.knowledge.load(),
      this.stores.apps.load(),
      this.projects.loadAll(),
      this.projects.states().then((states) => this.projectStates.set(states)),
      this.ipc
        .invoke(IPC.onboarding.status)
        .then((onboarding) => this.onboardingStatus.set(onboarding)),
    ]);
    // Set anew on each load, so a successful retry takes the warning away.
    this.partialFailure.set(metrics.status === 'rejected' || tasks.status === 'rejected');
    if (this.partialFailure()) {
      this.toasts.error(
        'Home Partially Loaded',
        'Some live metrics could not be loaded. Use System Health for details and try again.',
      );
    }
    // Reached even when loads fail, as allSettled does not reject. It does wait for the slowest of
    // them, though.
    this.loading.set(false);
  }
}
