import {
  Component,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  output,
  signal,
} from '@angular/core';

import { IPC } from '#shared/channels';
import type {
  ConfigurationReviewRequest,
  ConfigurationReviewStatus,
  REVIEW_GATES,
  ReviewDecision,
} from '#shared/records/configuration-review';
import type { ReleaseStage } from '#shared/workflow/promotion/release';

import { ConfirmService } from '../../../../kit/confirm/confirm';
import { IconComponent } from '../../../../kit/icon/icon';
import { SelectComponent } from '../../../../kit/select/select';
import type { SelectOption } from '../../../../kit/select/select-option';
import { failureText } from '../../../../services/failure-text';
import { IpcClient } from '../../../../services/ipc-client';
import { LatestRequest } from '../../../../services/latest-request';
import { ToastService } from '../../../../services/toast';
import { shortHash } from '../short-hash';
import { ReviewCardComponent } from './review-card';

const GATES: readonly SelectOption<(typeof REVIEW_GATES)[number]>[] = [
  { value: 'optional', label: 'Optional review' },
  { value: 'required', label: 'Require exact approval' },
];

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

/** Has people sign off one exact release, with a commit as the evidence. */
@Component({
  selector: 'qx-configuration-review',
  imports: [IconComponent, ReviewCardComponent, SelectComponent],
  templateUrl: './configuration-review.html',
  styleUrl: './configuration-review.css',
})
export class ConfigurationReviewComponent {
  private readonly ipc = inject(IpcClient);
  private readonly confirmation = inject(ConfirmService);
  private readonly toasts = inject(ToastService);
  private readonly loads = new LatestRequest();

  readonly workflowId = input('');
  readonly workflowName = input('');
  readonly fingerprint = input('');
  readonly target = input<ReleaseStage>('development');
  /** The policy or a decision is another: so may be what can be promoted. */
  readonly reviewChanged = output();

  protected readonly gates = GATES;
  /** Undefined until it is loaded. */
  protected readonly status = signal<ConfigurationReviewStatus | undefined>(undefined);
  protected readonly busy = signal(false);
  protected readonly error = signal('');
  protected readonly title = signal('');
  protected readonly description = signal('');
  /** What is being written about each request, by its id. */
  private readonly commentByRequest = signal<Readonly<Record<string, string>>>({});
  private readonly policyPath = computed(() => this.status()?.policy.repositoryPath ?? '');
  private readonly policyGate = computed(
    () => this.status()?.policy.productionReview ?? 'optional',
  );
  /** What is typed stays until the policy itself is another. */
  protected readonly repositoryPath = linkedSignal(() => this.policyPath());
  protected readonly productionReview = linkedSignal(() => this.policyGate());
  protected readonly canSubmit = computed(
    () => !this.busy() && !!this.title().trim() && !!this.repositoryPath().trim(),
  );

  constructor() {
    effect(() => {
      this.target();
      this.fingerprint();
      if (this.workflowId()) void this.load();
    });
  }

  protected current(request: ConfigurationReviewRequest): boolean {
    return (
      !request.stale &&
      request.target === this.target() &&
      request.fingerprint === this.fingerprint()
    );
  }

  protected async load(): Promise<void> {
    const isLatest = this.loads.begin();
    this.error.set('');
    try {
      const workflowId = this.workflowId();
      const status = await this.ipc.invoke(IPC.configurationReview.status, { workflowId });
      if (isLatest()) this.status.set(status);
    } catch (error) {
      if (isLatest()) this.error.set(failureText(error, 'The reviews could not be loaded.'));
    }
  }

  protected async savePolicy(): Promise<void> {
    const policy = {
      productionReview: this.productionReview(),
      repositoryPath: this.repositoryPath(),
    };
    await this.run('Review Policy Updated', () =>
      this.ipc.invoke(IPC.configurationReview.policy, policy),
    );
  }

  protected async create(): Promise<void> {
    const target = this.target();
    if (target === 'development' || !this.canSubmit()) return;
    const [workflowId, repositoryPath] = [this.workflowId(), this.repositoryPath()];
    const isConfirmed = await this.confirmation.confirm({
      title: 'Create scoped Git review commit?',
      confirmText: 'Create review commit',
      icon: 'git',
      message: `Orvane will require a clean Git repository, write one credential-safe artifact under .orvane/reviews, and commit only that file.\n\nRepository: ${repositoryPath}\nFingerprint: ${this.fingerprint()}`,
    });
    if (!isConfirmed) return;
    await this.run('Git Review Created', async () => {
      const [title, description] = [this.title(), this.description()];
      await this.ipc.invoke(IPC.configurationReview.create, {
        workflowId,
        target,
        title,
        description,
        repositoryPath,
      });
      this.title.set('');
      this.description.set('');
    });
  }

  protected async decide(
    request: ConfigurationReviewRequest,
    decision: ReviewDecision,
  ): Promise<void> {
    const { id, workflowName, target, fingerprint, git } = request;
    const { done, ...question } = DECISIONS[decision];
    const expectedFingerprint = this.fingerprint();
    const note = this.noteFor(id);
    if (note.length > LONGEST_NOTE) {
      this.fail(
        `The note of a decision can have ${LONGEST_NOTE} characters. Shorten it, or send it as a comment.`,
      );
      return;
    }
    const isConfirmed = await this.confirmation.confirm({
      ...question,
      message: `${workflowName} · ${target}\nCommit ${shortHash(git.commitSha)}\nFingerprint ${fingerprint}\n\nThe decision is bound to this fingerprint and becomes stale when configuration changes.`,
    });
    if (!isConfirmed) return;
    await this.run(done, async () => {
      await this.ipc.invoke(IPC.configurationReview.decide, {
        id,
        decision,
        note,
        expectedFingerprint,
      });
      this.setNote(id, '');
    });
  }

  protected async comment({ id }: ConfigurationReviewRequest): Promise<void> {
    const body = this.noteFor(id).trim();
    if (!body) return;
    await this.run('Comment Added', async () => {
      await this.ipc.invoke(IPC.configurationReview.comment, { id, body });
      this.setNote(id, '');
    });
  }

  protected noteFor(id: string): string {
    return this.commentByRequest()[id] ?? '';
  }

  protected setNote(id: string, text: string): void {
    this.commentByRequest.update((notes) => ({ ...notes, [id]: text }));
  }

  /** One thing at a time. What was typed stays when it fails. */
  private async run(done: string, action: () => Promise<unknown>): Promise<void> {
    if (this.busy()) return;
    this.busy.set(true);
    this.error.set('');
    try {
      await action();
      await this.load();
      this.toasts.success(done);
      this.reviewChanged.emit();
    } catch (error) {
      this.fail(failureText(error, 'Please try again.'));
    } finally {
      this.busy.set(false);
    }
  }

  private fail(reason: string): void {
    this.error.set(reason);
    this.toasts.error('Configuration Review Failed', reason);
  }
}
