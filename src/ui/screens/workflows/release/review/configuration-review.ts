/*
 * Gathers what the user enters about the review policy, a new review and each request, and passes
 * it to a `ConfigurationReviews` of its own. An effect loads the reviews whenever the workflow,
 * the target or the fingerprint changes. A saved policy, a created review and a decision emit
 * `reviewChanged` once they succeed, so that the parent can prepare the release again; a comment
 * does not.
 */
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

import type {
  ConfigurationReviewRequest,
  REVIEW_GATES,
  ReviewDecision,
} from '#shared/records/configuration-review';
import type { ReleaseStage } from '#shared/workflow/promotion/release';

import { IconComponent } from '../../../../kit/icon/icon';
import { SelectComponent } from '../../../../kit/select/select';
import type { SelectOption } from '../../../../kit/select/select-option';
import { ConfigurationReviews } from './configuration-reviews';
import { ReviewCardComponent } from './review-card';

const GATES: readonly SelectOption<(typeof REVIEW_GATES)[number]>[] = [
  { value: 'optional', label: 'Optional review' },
  { value: 'required', label: 'Require exact approval' },
];

/** Has people sign off one exact release, with a commit as the evidence. */
@Component({
  selector: 'qx-configuration-review',
  imports: [IconComponent, ReviewCardComponent, SelectComponent],
  providers: [ConfigurationReviews],
  templateUrl: './configuration-review.html',
  styleUrl: './configuration-review.css',
})
export class ConfigurationReviewComponent {
  protected readonly reviews = inject(ConfigurationReviews);

  readonly workflowId = input('');
  readonly workflowName = input('');
  readonly fingerprint = input('');
  readonly target = input<ReleaseStage>('development');
  /** The policy or a decision is another: so may be what can be promoted. */
  readonly reviewChanged = output();

  protected readonly gates = GATES;
  protected readonly title = signal('');
  protected readonly description = signal('');
  /** What is being written about each request, by its id. */
  private readonly notes = signal<Readonly<Record<string, string>>>({});
  /**
   * Compared by value, which shields the linked signals below from reloads. If the policy says
   * `/a` and the user has typed `/b`, a reload that brings `/a` again leaves `/b` in the field;
   * linked to `status` directly, it would be reset.
   */
  private readonly policyPath = computed(() => this.reviews.status()?.policy.repositoryPath ?? '');
  private readonly policyGate = computed(
    () => this.reviews.status()?.policy.productionReview ?? 'optional',
  );
  /** What is typed stays until the policy itself is another. */
  protected readonly repositoryPath = linkedSignal(() => this.policyPath());
  protected readonly productionReview = linkedSignal(() => this.policyGate());
  /**
   * Title and path must hold more than blanks. The description is optional.
   */
  protected readonly canSubmit = computed(
    () => !this.reviews.busy() && !!this.title().trim() && !!this.repositoryPath().trim(),
  );

  constructor() {
    effect(() => {
      // Read only so that the effect depends on them: another stage or another release loads the
      // reviews again.
      this.target();
      this.fingerprint();
      if (this.workflowId()) void this.reviews.load(this.workflowId());
    });
  }

  /**
   * True only for the very release on screen. A production request is not current while test is
   * chosen, even if both have the same fingerprint.
   */
  protected current(request: ConfigurationReviewRequest): boolean {
    return (
      !request.stale &&
      request.target === this.target() &&
      request.fingerprint === this.fingerprint()
    );
  }

  protected async savePolicy(): Promise<void> {
    const [productionReview, repositoryPath] = [this.productionReview(), this.repositoryPath()];
    const isSaved = await this.reviews.savePolicy({ productionReview, repositoryPath });
    if (isSaved) this.reviewChanged.emit();
  }

  protected async create(): Promise<void> {
    const target = this.target();
    // Nothing is created for development, and the check narrows the type of `target` to the other
    // stages.
    if (target === 'development' || !this.canSubmit()) return;
    const review = {
      target,
      title: this.title(),
      description: this.description(),
      repositoryPath: this.repositoryPath(),
    };
    // Also false when the user declines the question; title and description then stay for another
    // try.
    if (!(await this.reviews.create(review, this.fingerprint()))) return;
    this.title.set('');
    this.description.set('');
    this.reviewChanged.emit();
  }

  /**
   * Sends the note as it was typed, whereas `comment` trims it. The fingerprint passed along is
   * that of the release on screen, not the one in the request. The note is cleared only after
   * success.
   */
  protected async decide(
    request: ConfigurationReviewRequest,
    decision: ReviewDecision,
  ): Promise<void> {
    const { id } = request;
    const note = this.noteFor(id);
    if (!(await this.reviews.decide(request, decision, note, this.fingerprint()))) return;
    this.setNote(id, '');
    this.reviewChanged.emit();
  }

  protected async comment({ id }: ConfigurationReviewRequest): Promise<void> {
    const body = this.noteFor(id).trim();
    // A blank comment is not sent, and one that fails keeps its text.
    if (body && (await this.reviews.comment(id, body))) this.setNote(id, '');
  }

  protected noteFor(id: string): string {
    return this.notes()[id] ?? '';
  }

  /**
   * Makes a new record, since a signal does not notice a change inside the same object. Notes on
   * other requests are carried over.
   */
  protected setNote(id: string, text: string): void {
    this.notes.update((notes) => ({ ...notes, [id]: text }));
  }
}
