import { type Type, computed, signal } from '@angular/core';

import { aiFailureText } from './ai-failure-text';

/** The last step of a generate dialog whose result the user looks at before it is kept. */
export interface AiReviewConfig<Result> {
  readonly subtitle: string;
  /** Shows the result, which is its input `result`. */
  readonly view: Type<unknown>;
  /** On the button that keeps the result, as in "Create App". */
  readonly keepLabel: string;
  readonly keepingSubtitle: string;
  readonly keepingHeadline: string;
  canKeep(result: Result): boolean;
  /** May be called again after a failure, whose message is shown to the user. */
  keep(result: Result): Promise<void>;
}

/** What the AI has made, until the user keeps it or wants another one. */
export class AiReview {
  private readonly state = { result: signal<unknown>(undefined), keeping: signal(false) };
  readonly result = this.state.result.asReadonly();
  readonly keeping = this.state.keeping.asReadonly();
  readonly canKeep = computed(() => this.config?.canKeep(this.result()) ?? false);

  constructor(private readonly config: AiReviewConfig<unknown> | undefined) {}

  /** False when nobody wants to look at it. */
  show(result: unknown): boolean {
    if (this.config) this.state.result.set(result);
    return this.config !== undefined;
  }

  drop(): void {
    this.state.result.set(undefined);
  }

  /** Answers why it could not be kept. */
  async keep(): Promise<string | undefined> {
    this.state.keeping.set(true);
    try {
      await this.config?.keep(this.result());
      return undefined;
    } catch (failure) {
      return aiFailureText(failure, 'It could not be saved. Please try again.');
    } finally {
      this.state.keeping.set(false);
    }
  }
}
