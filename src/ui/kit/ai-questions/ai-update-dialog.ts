/*
 * Takes one description of a change, hands it to `run` from the dialog data, and closes with what
 * that resolves to. There are no questions and no review, so `busy` and `error` are all the state
 * a run needs. Any way of closing destroys the component, which fires the signal given to `run`.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, DestroyRef, afterRenderEffect, inject, signal, viewChild } from '@angular/core';

import type { AgentPurpose } from '#shared/records/provider';

import { PromptComposerComponent } from '../composer/prompt-composer';
import { IconComponent } from '../icon/icon';
import { IconButtonComponent } from '../icon/icon-button';
import { FieldErrorComponent } from '../small/field-error';
import { AiExamplesComponent } from './ai-examples';
import { aiFailureText } from './ai-failure-text';
import { type AiRequest, aiRequest } from './ai-request';
import { AiWorkingComponent } from './ai-working';

export type AiUpdateRequest = AiRequest;

export interface AiUpdateDialogData<Result> {
  readonly title: string;
  readonly subtitle: string;
  readonly placeholder: string;
  readonly examples: readonly string[];
  /** "automation" when left out. */
  readonly purpose?: AgentPurpose;
  /** Makes the change. A failure's message is shown to the user. The signal fires when the user leaves. */
  run(request: AiUpdateRequest, signal: AbortSignal): Promise<Result>;
}

/** Asks what the AI shall change, and closes with the answer of `run`, or with nothing. */
@Component({
  selector: 'qx-ai-update-dialog',
  imports: [
    AiExamplesComponent,
    AiWorkingComponent,
    FieldErrorComponent,
    IconButtonComponent,
    IconComponent,
    PromptComposerComponent,
  ],
  host: {
    class: 'qx-dialog',
    '(keydown.control.enter)': 'apply()',
    '(keydown.meta.enter)': 'apply()',
  },
  templateUrl: './ai-update-dialog.html',
  styleUrl: './ai-dialog.css',
})
export class AiUpdateDialogComponent {
  protected readonly data = inject<AiUpdateDialogData<unknown>>(DIALOG_DATA);
  private readonly dialog = inject<DialogRef<unknown>>(DialogRef);
  private readonly composer = viewChild.required(PromptComposerComponent);

  protected readonly prompt = signal('');
  protected readonly providerId = signal<string | null>(null);
  protected readonly model = signal<string | null>(null);
  protected readonly busy = signal(false);
  protected readonly error = signal('');
  private readonly left = new AbortController();

  constructor() {
    // Tied to destruction and not to leave(), so that closing by other means ends the work too.
    inject(DestroyRef).onDestroy(() => this.left.abort());
    // At first, and again after a failure.
    afterRenderEffect(() => {
      // Reads `busy` so that it runs again when an attempt ends.
      if (!this.busy()) this.composer().focus();
    });
  }

  /** A model may take half an hour. */
  protected leave(): void {
    // Does not wait for the work; the opener gets undefined.
    this.dialog.close();
  }

  /**
   * The shortcut can fire during a run, so a second call returns before it touches anything.
   */
  protected async apply(): Promise<void> {
    if (this.busy()) return;
    // Blank text is refused here because aiRequest() trims the prompt and would send it empty.
    if (!this.prompt().trim()) {
      this.error.set('Describe the change you want the AI to apply.');
      return;
    }
    this.busy.set(true);
    this.error.set('');
    try {
      // Inside the try, so that a failure to expand mentions is shown like one of the model and
      // the dialog becomes usable again.
      const prompt = await this.composer().expandedValue();
      const request = aiRequest(prompt, this.providerId(), this.model());
      this.dialog.close(await this.data.run(request, this.left.signal));
    } catch (failure) {
      this.error.set(aiFailureText(failure, 'AI update failed. Please try again.'));
    } finally {
      this.busy.set(false);
    }
  }
}
