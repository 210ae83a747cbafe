/*
 * Holds the state of one workflow's promotion: the chosen stage, its preview, the earlier releases
 * and the user's approval. Choosing a stage drops the preview and the approval and asks for a new
 * preview. Promoting sends the fingerprint of the preview on display, then loads preview and
 * history again. Requests for previews can overlap, so an answer is taken only if it is still the
 * latest.
 */
import { DIALOG_DATA } from '@angular/cdk/dialog';
import { Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type {
  PromotionPreview,
  ReleaseStage,
  WorkflowRelease,
} from '#shared/workflow/promotion/release';

import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { LatestRequest } from '../../../services/latest-request';
import { ToastService } from '../../../services/toast';
import type { PromotionDialogData } from './open-promotion-dialog';

/** "Production", for the stage "production". */
export const stageTitle = (stage: ReleaseStage): string =>
  `${stage.charAt(0).toUpperCase()}${stage.slice(1)}`;

/** One workflow on its way from stage to stage. */
@Injectable()
export class Promotion {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly id = inject<PromotionDialogData>(DIALOG_DATA).workflowId;
  private readonly previews = new LatestRequest();

  readonly target = signal<ReleaseStage>('development');
  /** Always of the target: what another stage would get is never shown, nor promoted. */
  readonly preview = signal<PromotionPreview | null>(null);
  /** A newer preview of the target is on its way. */
  readonly loading = signal(true);
  readonly history = signal<readonly WorkflowRelease[]>([]);
  readonly promoting = signal(false);
  readonly error = signal('');
  readonly note = signal('');
  /** The user agreed to what the preview shows. */
  readonly approved = signal(false);

  /**
   * False without a preview, so one that is still loading does not count as blocked. `canPromote`
   * turns that case down by itself.
   */
  readonly isBlocked = computed(() => {
    const preview = this.preview();
    return !!preview && (preview.blockers.length > 0 || !preview.prerequisiteSatisfied);
  });
  /**
   * For a test release that needs approval, with no blockers and its prerequisite met, this turns
   * true only when `approved` is set. A required review has to be approved on top of that.
   */
  readonly canPromote = computed(() => {
    const preview = this.preview();
    if (!preview || this.loading() || this.promoting()) return false;
    return (
      !this.isBlocked() &&
      !preview.alreadyCurrent &&
      (!preview.approvalRequired || this.approved()) &&
      (!preview.reviewRequired || preview.reviewApproved)
    );
  });

  /**
   * Choosing the same stage again changes nothing and so keeps the approval. For another stage the
   * preview goes before the request starts, so the old stage's release can't be promoted under the
   * new target.
   */
  selectTarget(target: ReleaseStage): void {
    if (target === this.target()) return;
    this.target.set(target);
    this.preview.set(null);
    this.approved.set(false);
    void this.loadPreview();
  }

  async load(): Promise<void> {
    await Promise.all([this.loadPreview(), this.loadHistory()]);
  }

  async loadPreview(): Promise<void> {
    const isLatest = this.previews.begin();
    this.loading.set(true);
    this.error.set('');
    try {
      const { id } = this;
      const payload = { id, target: this.target() };
      const preview = await this.ipc.invoke(IPC.workflow.promotionPreview, payload);
      // An overtaken answer leaves `loading` alone too: the newer request is still running and
      // will clear it.
      if (!isLatest()) return;
      // A tick is for the release that stood beside it.
      if (preview.fingerprint !== this.preview()?.fingerprint) this.approved.set(false);
      this.preview.set(preview);
    } catch (error) {
      if (!isLatest()) return;
      // Without a preview `canPromote` is false, so a failed preparation also rules out promoting.
      this.preview.set(null);
      this.error.set(failureText(error, 'The release could not be prepared.'));
    }
    this.loading.set(false);
  }

  async promote(): Promise<void> {
    const expectedFingerprint = this.preview()?.fingerprint;
    if (!this.canPromote() || !expectedFingerprint) return;
    const { id } = this;
    // Copied before the request, since the user can choose another stage or edit the note while it
    // runs. The comparisons further down tell whether the screen still belongs to this release.
    const target = this.target();
    const note = this.note();
    this.promoting.set(true);
    this.error.set('');
    try {
      const approved = this.approved();
      const release = { id, target, note, approved, expectedFingerprint };
      await this.ipc.invoke(IPC.workflow.promote, release);
      // A note that was edited in the meantime is kept.
      if (note === this.note()) this.note.set('');
      if (target === this.target()) this.approved.set(false);
      await this.load();
    } catch (error) {
      const reason = failureText(error, 'The release could not be promoted.');
      // What stands there may be out of date, and that the very reason.
      if (target === this.target()) await this.loadPreview();
      // Set after the reload because `loadPreview` clears `error`. The target is compared once
      // more, as it can change during that reload; the toast then names the stage that the failure
      // belongs to.
      if (target === this.target()) this.error.set(reason);
      else this.toasts.error(`${stageTitle(target)} did not get the release`, reason);
    } finally {
      // Reached only after the reload, so no second promotion can start on a preview that is being
      // replaced.
      this.promoting.set(false);
    }
  }

  /**
   * Handles its own failure, so it does not make `load` reject. The history read before stays in
   * place.
   */
  private async loadHistory(): Promise<void> {
    try {
      const { id } = this;
      this.history.set(await this.ipc.invoke(IPC.workflow.promotionHistory, { id }));
    } catch (error) {
      this.error.set(failureText(error, 'The earlier releases could not be read.'));
    }
  }
}
