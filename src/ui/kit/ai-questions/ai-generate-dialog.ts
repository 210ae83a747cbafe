/*
 * Takes the user from a description, through questions the model may ask, to a result that is
 * either reviewed or handed straight to the opener. submit() drives each step, and the step itself
 * is not stored: it follows from the questions held by AiGeneration and the result held by
 * AiReview. What the user must be told, in whichever step, goes through generation.refuse() into
 * one error signal. A description outlives a dismissed dialog in a map of this module, and only
 * finish() removes it.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { NgComponentOutlet } from '@angular/common';
import {
  Component,
  type ElementRef,
  afterRenderEffect,
  computed,
  effect,
  inject,
  signal,
  viewChild,
} from '@angular/core';
import { RouterLink } from '@angular/router';

import { ProviderStore } from '../../services/provider-store';
import { readStored, writeStored } from '../../services/stored-value';
import { providerIsReady } from '../agent/agent-providers';
import { PromptComposerComponent } from '../composer/prompt-composer';
import { IconComponent } from '../icon/icon';
import { IconButtonComponent } from '../icon/icon-button';
import { FieldErrorComponent } from '../small/field-error';
import { AiExamplesComponent } from './ai-examples';
import { aiFailureText } from './ai-failure-text';
import type { AiGenerateConfig } from './ai-generate-config';
import { AiGeneration } from './ai-generation';
import { AiQuestionsComponent } from './ai-questions';
import { aiRequest } from './ai-request';
import { AiReview } from './ai-review';
import { AiWorkingComponent } from './ai-working';

const SLOW_START =
  'The first local-model request can take several minutes. Orvane keeps it active while the model is working.';

/** Descriptions that came to nothing yet, by the titles of their dialogs, until the window closes. */
const unfinished = new Map<string, string>();

/**
 * Has the AI make something from the user's description, after it asked what it must know. Closes
 * with the result, or with null. The opener stores it.
 */
@Component({
  selector: 'qx-ai-generate-dialog',
  imports: [
    AiExamplesComponent,
    AiQuestionsComponent,
    AiWorkingComponent,
    FieldErrorComponent,
    IconButtonComponent,
    IconComponent,
    NgComponentOutlet,
    PromptComposerComponent,
    RouterLink,
  ],
  host: {
    class: 'qx-dialog',
    '(keydown.control.enter)': 'submit()',
    '(keydown.meta.enter)': 'submit()',
    '(keydown.escape)': 'onEscape($event)',
  },
  templateUrl: './ai-generate-dialog.html',
  styleUrl: './ai-dialog.css',
})
export class AiGenerateDialogComponent {
  /**
   * Has to stay above the fields that read it, because field initialisers run from top to bottom.
   */
  protected readonly config = inject<AiGenerateConfig<unknown>>(DIALOG_DATA);
  private readonly dialog = inject<DialogRef<unknown>>(DialogRef);
  private readonly agents = inject(ProviderStore);
  /**
   * Reading this throws when no composer is rendered; the focus code and start() count on it.
   */
  private readonly composer = viewChild.required(PromptComposerComponent);
  private readonly questionsPane = viewChild<ElementRef<HTMLElement>>('questionsPane');
  private readonly reviewPane = viewChild<ElementRef<HTMLElement>>('reviewPane');

  protected readonly generation = new AiGeneration(this.config);
  protected readonly review = new AiReview(this.config.review);
  protected readonly prompt = signal(unfinished.get(this.config.title) ?? '');
  protected readonly providerId = signal<string | null>(null);
  protected readonly model = signal<string | null>(null);
  protected readonly location = signal('');
  /**
   * Only a stored 1 skips the questions; a missing value or 0 lets the model ask.
   */
  protected readonly skipClarify = signal(readStored(this.config.skipClarifyKey) === 1);

  protected readonly isAsking = computed(() => this.generation.questions().length > 0);
  protected readonly isReviewing = computed(() => this.review.result() !== undefined);
  /**
   * Keeping is tested before reviewing, since the result is still set while it is being stored.
   */
  protected readonly subtitle = computed(() => {
    const { promptSubtitle, questionsSubtitle, review } = this.config;
    if (this.review.keeping()) return review?.keepingSubtitle;
    if (this.isReviewing()) return review?.subtitle;
    return this.isAsking() ? questionsSubtitle : promptSubtitle;
  });
  /** What is being stored cannot be left. */
  protected readonly held = computed(() => this.generation.held() || this.review.keeping());
  protected readonly hasReadyProvider = computed(() =>
    this.agents.providers().some(providerIsReady),
  );
  /** What to say when no agent is one of those that do this work best. */
  protected readonly advice = computed(() => {
    // With no ready provider there is no advice, because start() refuses with a message of its own
    // then.
    const { providerPreference, preferenceNotice } = this.config;
    if (!providerPreference || !this.hasReadyProvider()) return undefined;
    return this.agents.providers().some(providerPreference) ? undefined : preferenceNotice;
  });
  protected readonly headline = computed(() =>
    this.generation.busy() === 'clarify'
      ? 'Understanding your request…'
      : (this.config.headline ?? `Generating your ${this.config.noun}…`),
  );
  /**
   * Each text falls back by itself: hints with only `asking` still give the standard sentence,
   * built from the noun, when questions are skipped.
   */
  protected readonly hint = computed(() => {
    const { noun, hints } = this.config;
    return this.skipClarify()
      ? (hints?.quick ??
          `AI generates the ${noun} directly using your description — no questions asked.`)
      : (hints?.asking ??
          `The AI may ask a couple of questions first, then the ${noun} is created and opened for review.`);
  });
  /**
   * An empty message counts as none here, and every attempt begins with one, so SLOW_START shows
   * until the first progress arrives.
   */
  protected readonly detail = computed(() => this.generation.progress().message || SLOW_START);

  constructor() {
    // A failed load is swallowed; start() then judges by the providers the store holds.
    if (!this.agents.loaded()) this.agents.load().catch(() => undefined);
    void this.suggestLocation();
    effect(() => void unfinished.set(this.config.title, this.prompt()));
    // What the user is to fill in now has the focus, after a failure too.
    afterRenderEffect(() => {
      // Reading both signals before returning makes this run again when the work ends, which
      // brings the focus back after a failure.
      if (this.generation.busy() || this.review.keeping()) return;
      const questions = this.questionsPane()?.nativeElement;
      const first = questions?.querySelector<HTMLElement>('input, textarea, button');
      (first ?? this.reviewPane()?.nativeElement ?? this.composer()).focus();
    });
  }

  protected setSkipClarify(skip: boolean): void {
    this.skipClarify.set(skip);
    writeStored(this.config.skipClarifyKey, skip ? 1 : 0);
  }

  /** What took minutes to make does not go by one key. */
  protected onEscape(event: Event): void {
    if (this.isReviewing()) event.preventDefault();
  }

  /**
   * The buttons' work and the key shortcuts' work meet here, so a second press during a run must
   * do nothing. An undefined result means that questions or an error now wait for the user.
   */
  protected async submit(): Promise<void> {
    if (this.generation.busy() || this.review.keeping()) return;
    if (this.isReviewing()) return this.keep();
    const result = await (this.isAsking() ? this.generation.answer() : this.start());
    if (!result) return;
    // Once the review holds the result, back() empties the questions, so that dropping the result
    // later leads to the description and not to old questions.
    if (this.review.show(result)) this.generation.back();
    else this.finish(result);
  }

  /** Back to the description. */
  protected startAgain(): void {
    this.review.drop();
    this.generation.back();
  }

  /**
   * A failure leaves the result in the review, so the user can try to keep it again.
   */
  private async keep(): Promise<void> {
    if (!this.review.canKeep()) return;
    const failure = await this.review.keep();
    if (failure) this.generation.refuse(failure);
    else this.finish(this.review.result());
  }

  private finish(result: unknown): void {
    unfinished.delete(this.config.title);
    this.dialog.close(result);
  }

  /**
   * Closes with null but leaves the description in the map for the next dialog of the same title.
   * A second call during a slow cancel closes at once, since generation.leave() returns early
   * then.
   */
  protected async leave(): Promise<void> {
    if (this.held()) return;
    await this.generation.leave();
    this.dialog.close(null);
  }

  protected async browseLocation(): Promise<void> {
    try {
      // Null, undefined or an empty text leaves the folder as it was.
      const chosen = await this.config.location?.browse(this.location());
      if (chosen) this.location.set(chosen);
    } catch (failure) {
      this.generation.refuse(aiFailureText(failure, 'No folder could be chosen.'));
    }
  }

  /**
   * Checks run in order and the first obstacle is the one shown. refuse() returns nothing, which
   * submit() takes as "stay here".
   */
  private async start(): Promise<unknown> {
    if (!this.hasReadyProvider()) {
      return this.generation.refuse(
        'No AI provider with a verified model is configured. Add a key, then test the provider to refresh working models.',
      );
    }
    if (!this.prompt().trim()) return this.generation.refuse(this.config.emptyPromptError);
    const obstacle = this.config.choices?.obstacle();
    if (obstacle) return this.generation.refuse(obstacle);
    // The request goes in as a pending promise, so that the generation is busy while mentions are
    // expanded and reports a failure of that too.
    return this.generation.start({
      request: this.composer()
        .expandedValue()
        .then((prompt) => aiRequest(prompt, this.providerId(), this.model())),
      location: this.location().trim(),
      skipQuestions: this.skipClarify(),
    });
  }

  /** The user may be faster. */
  private async suggestLocation(): Promise<void> {
    const suggested = await this.config.location?.initial().catch(() => undefined);
    // Fills the field only while it is still empty, so a folder chosen in the meantime stays.
    if (suggested && !this.location()) this.location.set(suggested);
  }
}
