/*
 * Loads the quality commands of a project together with the latest results of running them, and
 * lets the user mark the commands as reviewed. A change of the project's id starts a new load.
 * Loading and reviewing share one `LatestRequest`, so an answer that was overtaken by a later
 * request does not replace newer data.
 */
import { Component, computed, effect, inject, input, signal, untracked } from '@angular/core';

import { IPC } from '#shared/channels';
import type { ProjectQualityProfile, QualityGateEvidence } from '#shared/projects/quality-gates';
import type { Project } from '#shared/records/project';

import { IconComponent } from '../../../../kit/icon/icon';
import { LoaderComponent } from '../../../../kit/small/loader';
import { momentText } from '../../../../kit/time/moment-text';
import { failureText } from '../../../../services/failure-text';
import { IpcClient } from '../../../../services/ipc-client';
import { LatestRequest } from '../../../../services/latest-request';
import { ToastService } from '../../../../services/toast';

/**
 * How many results are asked for at most. `lastRun` counts within these, so a run with more gates
 * than this would be counted in part.
 */
const EVIDENCE = 30;

/**
 * The keys are the stages that a gate can name, and the values are what the user reads.
 */
const STAGES = { spec: 'After each spec', integration: 'Integration', project: 'Final check' };

/** The commands that prove a project, for the user to agree with. */
@Component({
  selector: 'qx-project-settings-panel',
  imports: [IconComponent, LoaderComponent],
  templateUrl: './project-settings-panel.html',
  styleUrl: './project-settings-panel.css',
})
export class ProjectSettingsPanelComponent {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly requests = new LatestRequest();

  readonly project = input.required<Pick<Project, 'id'>>();

  protected readonly profile = signal<ProjectQualityProfile | null>(null);
  protected readonly evidence = signal<readonly QualityGateEvidence[]>([]);
  protected readonly loading = signal(false);
  protected readonly stages = STAGES;
  /** How the checks ended when they ran last. */
  protected readonly lastRun = computed(() => {
    // Relies on the results coming newest first.
    const [newest] = this.evidence();
    if (!newest) return '';
    // One run leaves a result for each gate, held together by `runId`. A run with one passed and
    // one failed result reads "1 of 2 passed".
    const run = this.evidence().filter(({ runId }) => runId === newest.runId);
    const passed = run.filter(({ status }) => status === 'passed').length;
    return `Last run ${momentText(newest.completedAt)}: ${passed} of ${run.length} passed.`;
  });
  /**
   * Taken out on its own so that a new project object with the same id does not load everything
   * again.
   */
  private readonly projectId = computed(() => this.project().id);

  constructor() {
    effect(() => {
      const id = this.projectId();
      // Untracked, so that signals read while loading do not become reasons to load again. The id
      // alone is.
      if (id) untracked(() => void this.loadProfile(id));
    });
  }

  private async loadProfile(projectId: string): Promise<void> {
    const isLatest = this.requests.begin();
    this.loading.set(true);
    try {
      // Both are awaited together, so the panel does not show the commands of one project beside
      // the results of another. If either fails, neither is set.
      const [profile, evidence] = await Promise.all([
        this.ipc.invoke(IPC.project.qualityProfile, { projectId }),
        this.ipc.invoke(IPC.project.qualityEvidence, { projectId, limit: EVIDENCE }),
      ]);
      // The project may have changed while waiting, and then this answer is about the wrong one.
      if (!isLatest()) return;
      this.profile.set(profile);
      this.evidence.set(evidence);
    } catch (error) {
      if (isLatest()) this.tell(error, 'Could not load the project quality profile.');
    } finally {
      // A request that was overtaken leaves the flag alone, because the later load is still using
      // it.
      if (isLatest()) this.loading.set(false);
    }
  }

  protected async reviewProfile(): Promise<void> {
    const isLatest = this.requests.begin();
    try {
      const projectId = this.projectId();
      const profile = await this.ipc.invoke(IPC.project.qualityReview, { projectId });
      // If the project changed during the review, its load has begun a later request, and this
      // profile must not cover the one of the new project.
      if (isLatest()) this.profile.set(profile);
      this.toasts.success('Quality profile reviewed');
    } catch (error) {
      this.tell(error, 'Could not review the quality profile.');
    }
  }

  private tell(error: unknown, fallback: string): void {
    this.toasts.error(failureText(error, fallback));
  }
}
