/*
 * Shows the user's rating of the product and lets them give or change it. The constructor asks for
 * the stored review, edit copies a review into the form signals, and submit sends those and then
 * makes them the stored review.
 */
import { Component, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { ProductReview } from '#shared/records/support-ticket';

import { IconComponent } from '../../../kit/icon/icon';
import { SkeletonComponent } from '../../../kit/page/skeleton';
import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { StarRatingComponent } from './star-rating';

const WORDS = [
  'Not working for me',
  'Needs a lot of work',
  'Does the job',
  'Good',
  'Excellent',
] as const;

/** How the user rates Orvane itself. They can change it at any time. */
@Component({
  selector: 'qx-product-rating-card',
  imports: [IconComponent, SkeletonComponent, StarRatingComponent],
  templateUrl: './product-rating-card.html',
  styleUrl: './product-rating-card.css',
})
export class ProductRatingCardComponent {
  private readonly ipc = inject(IpcClient);

  protected readonly words = WORDS;
  protected readonly maxComment = 4000;
  /** As the service has it. Undefined until that is known. */
  protected readonly stored = signal<ProductReview | null | undefined>(undefined);
  protected readonly editing = signal(false);
  protected readonly saving = signal(false);
  /**
   * 0 means no star is chosen yet, and submit refuses it.
   */
  protected readonly score = signal(0);
  protected readonly comment = signal('');
  protected readonly error = signal('');

  constructor() {
    // Both outcomes set a value, so stored leaves undefined once the call settles, even when it
    // fails.
    this.ipc.invoke(IPC.support.getProductReview).then(
      (review) => this.stored.set(review ?? null),
      // Whoever rates now replaces what the service may have.
      () => this.stored.set(null),
    );
  }

  /**
   * Works on copies, so changes that are given up leave the stored review untouched. A null
   * comment becomes an empty text for the field.
   */
  protected edit({ score, comment }: ProductReview): void {
    this.score.set(score);
    this.comment.set(comment ?? '');
    this.error.set('');
    this.editing.set(true);
  }

  protected async submit(): Promise<void> {
    if (this.saving() || this.score() === 0) return;
    this.saving.set(true);
    this.error.set('');
    // A comment of blanks alone is sent as null, while “ Slow ” is sent as “Slow”.
    const review = { score: this.score(), comment: this.comment().trim() || null };
    try {
      await this.ipc.invoke(IPC.support.submitProductReview, review);
      // Set only after the service took it; on failure the form stays open with its values.
      this.stored.set(review);
      this.editing.set(false);
    } catch (error) {
      this.error.set(failureText(error, 'Your rating could not be sent. Try again.'));
    } finally {
      this.saving.set(false);
    }
  }
}
