/*
 * Loads the review status of a workflow and makes changes to it over IPC. Every change goes
 * through `run`, which uses `busy` to let one happen at a time, loads the status again and tells
 * the outcome; creating and deciding ask the user first. `load` has to come first with a workflow
 * id, because it remembers the id that `create` sends and that later reloads use. A failed load
 * shows in `error` only, a failed change in a toast as well.
 */
import { Injectable, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type {
  ConfigurationReviewPolicy,
  ConfigurationReviewRequest,
  ConfigurationReviewStatus,
  ReviewDecision,
  ReviewTarget,
} from '#shared/records/configuration-review';

import { ConfirmService } from '../../../../kit/confirm/confirm';
import { failureText } from '../../../../services/failure-text';
import { IpcClient } from '../../../../services/ipc-client';
import { LatestRequest } from '../../../../services/latest-request';
import { ToastService } from '../../../../services/toast';
import { shortHash } from '../short-hash';

/** In characters. A comment can be twice as long. */
const LONGEST_NOTE = 2000;

/** How the two decisions are asked for and told. */
const DECISIONS = {
  approve: {
    title: 'Approve this exact revision?',
    confirmText: 'Approve revision',
    icon: 'check',
    danger: false,
    done: 'Revision Approved',
  },
  'request-changes': {
    title: 'Request changes?',
    confirmText: 'Request changes',
    icon: 'alert',
    danger: true,
    done: 'Changes Requested',
  },
} as const;

/**
 * What the user chose and typed for a review. `create` adds the workflow id when it sends this.
 */
export interface NewReview {
  readonly target: ReviewTarget;
  readonly title: string;
  readonly description: string;
  readonly repositoryPath: string;
}

/**
 * The reviews of one workflow, and what can be done about them: one thing at a time, and each tells
 * whether it was done.
 */
@Injectable()
export class ConfigurationReviews {
  private readonly ipc = inject(IpcClient);
  private readonly confirmation = inject(ConfirmService);
  private readonly toasts = inject(ToastService);
  private readonly loads = new LatestRequest();
  /**
   * Set by `load`, and its default, so that `run` can reload without knowing the workflow.
   */
  private workflowId = '';

  /** Undefined until it is loaded. */
  readonly status = signal<ConfigurationReviewStatus | undefined>(undefined);
  readonly busy = signal(false);
  readonly error = signal('');

  async load(workflowId = this.workflowId): Promise<void> {
    this.workflowId = workflowId;
    // Only the latest load may write, whether it succeeds or fails. A slow answer for an earlier
    // workflow therefore can't replace the status of the present one.
    const isLatest = this.loads.begin();
    this.error.set('');
    try {
      const status = await this.ipc.invoke(IPC.configurationReview.status, { workflowId });
      if (isLatest()) this.status.set(status);
    } catch (error) {
      // The status loaded before stays, so the reviews remain on screen beside the error.
      if (isLatest()) this.error.set(failureText(error, 'The reviews could not be loaded.'));
    }
  }

  savePolicy(policy: ConfigurationReviewPolicy): Promise<boolean> {
    return this.run('Review Policy Updated', () =>
      this.ipc.invoke(IPC.configurationReview.policy, policy),
    );
  }

  /** `fingerprint` is that of the release which the user looks at. */
  async create(review: NewReview, fingerprint: string): Promise<boolean> {
    // Copied before the question: a `load` for another workflow while the dialog is open must not
    // change what the review is created for.
    const { workflowId } = this;
    const isConfirmed = await this.confirmation.confirm({
      title: 'Create scoped Git review commit?',
      confirmText: 'Create review commit',
      icon: 'git',
      message: `Orvane will require a clean Git repository, write one credential-safe artifact under .orvane/reviews, and commit only that file.\n\nRepository: ${review.repositoryPath}\nFingerprint: ${fingerprint}`,
    });
    // Declining counts as "not done" but is no failure, so nothing is reported.
    if (!isConfirmed) return false;
    return this.run('Git Review Created', () =>
      this.ipc.invoke(IPC.configurationReview.create, { workflowId, ...review }),
    );
  }

  async decide(
    { id, workflowName, target, fingerprint, git }: ConfigurationReviewRequest,
    decision: ReviewDecision,
    note: string,
    expectedFingerprint: string,
  ): Promise<boolean> {
    // Checked before the question, so that nobody confirms a decision that is then turned down. A
    // note of 2000 characters passes, one of 2001 does not; blanks at either end count.
    if (note.length > LONGEST_NOTE) {
      this.fail(
        `The note of a decision can have ${LONGEST_NOTE} characters. Shorten it, or send it as a comment.`,
      );
      return false;
    }
    // `done` is kept for the toast after success; the title, the button text, the icon and the
    // danger flag go into the question as they are.
    const { done, ...question } = DECISIONS[decision];
    const isConfirmed = await this.confirmation.confirm({
      ...question,
      message: `${workflowName} · ${target}\nCommit ${shortHash(git.commitSha)}\nFingerprint ${fingerprint}\n\nThe decision is bound to this fingerprint and becomes stale when configuration changes.`,
    });
    if (!isConfirmed) return false;
    // `expectedFingerprint` is what the caller has on screen, while the question above shows the
    // fingerprint stored in the request.
    const answer = { id, decision, note, expectedFingerprint };
    return this.run(done, () => this.ipc.invoke(IPC.configurationReview.decide, answer));
  }

  comment(id: string, body: string): Promise<boolean> {
    return this.run('Comment Added', () =>
      this.ipc.invoke(IPC.configurationReview.comment, { id, body }),
    );
  }

  /**
   * Resolves to true once the action has succeeded and the reload has ended. `load` catches its
   * own errors, so a failed reload still counts as done and leaves its message in `error`. If the
   * action itself fails, neither the reload nor the success toast follows.
   */
  private async run(done: string, action: () => Promise<unknown>): Promise<boolean> {
    const tell = (error: unknown) => this.fail(failureText(error, 'Please try again.'));
    const isDone = await this.toasts.once(this.busy, tell, async () => {
      this.error.set('');
      await action();
      await this.load();
      this.toasts.success(done);
      return true;
    });
    // The callback returns true or nothing at all, so a missing value means that it did not run to
    // its end.
    return isDone ?? false;
  }

  /**
   * The toast passes, while `error` keeps the reason until the next load or action clears it.
   */
  private fail(reason: string): void {
    this.error.set(reason);
    this.toasts.error('Configuration Review Failed', reason);
  }
}
