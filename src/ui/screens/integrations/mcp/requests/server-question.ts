/*
 * Shows one question of a server as a form and sends the user's reply. The fields are derived from
 * the schema of the question, while the answers are collected apart from them, by field name.
 * Replying hands both to answersOf and the result to McpRequests, which takes an answered question
 * out of the pending ones. A failure leaves the form as it was and shows its reason beside the
 * buttons.
 */
import { Component, computed, inject, input, signal } from '@angular/core';

import type { McpElicitation } from '#shared/records/mcp-server';

import { SelectComponent } from '../../../../kit/select/select';
import { FieldErrorComponent } from '../../../../kit/small/field-error';
import { MomentPipe } from '../../../../kit/time/moment';
import { failureText } from '../../../../services/failure-text';
import { McpRequests } from './mcp-requests';
import { type FieldAnswer, answersOf, questionFields } from './question-fields';

/** The form in which a server asks the user for something, before it goes on. */
@Component({
  selector: 'qx-server-question',
  imports: [FieldErrorComponent, MomentPipe, SelectComponent],
  templateUrl: './server-question.html',
  styles: `
    form,
    fieldset {
      display: grid;
      gap: var(--qx-space-3);
      margin: 0;
      padding: 0;
      border: 0;
    }

    header p {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    .message {
      max-width: 75ch;
      overflow-wrap: anywhere;
      white-space: pre-line;
    }

    fieldset {
      gap: var(--qx-space-1);
    }

    footer {
      display: flex;
      gap: var(--qx-space-2);
      align-items: center;
      justify-content: flex-end;
    }

    /* Beside the buttons, so that they stay under the pointer. */
    qx-field-error {
      flex: 1;
    }
  `,
})
export class ServerQuestionComponent {
  private readonly requests = inject(McpRequests);

  readonly question = input.required<McpElicitation>();

  protected readonly fields = computed(() => questionFields(this.question().requestedSchema));
  /**
   * Holds only what the user touched. The rest comes from the initial value of each field when the
   * answer is built.
   */
  protected readonly given = signal<Readonly<Record<string, FieldAnswer>>>({});
  protected readonly isBusy = signal(false);
  protected readonly problem = signal('');

  protected give(name: string, answer: FieldAnswer): void {
    this.given.update((given) => ({ ...given, [name]: answer }));
    // The old complaint may no longer hold once an answer has changed.
    this.problem.set('');
  }

  /**
   * If removing the value makes the list shorter, it was chosen and is now dropped; otherwise it
   * is added at the end. From ["food"], "wifi" gives ["food", "wifi"], and "wifi" again gives
   * ["food"].
   */
  protected toggle(name: string, chosen: FieldAnswer, value: string): void {
    const values = Array.isArray(chosen) ? chosen : [];
    const others = values.filter((each) => each !== value);
    this.give(name, others.length < values.length ? others : [...values, value]);
  }

  protected isChosen = (chosen: FieldAnswer, value: string): boolean =>
    Array.isArray(chosen) && chosen.includes(value);

  protected async answer(action: 'accept' | 'decline' | 'cancel'): Promise<void> {
    // A second click while the first is under way is dropped, so one question is not answered
    // twice.
    if (this.isBusy()) return;
    this.isBusy.set(true);
    try {
      // Declining and cancelling send no content, even if fields were already filled in.
      const content = action === 'accept' ? answersOf(this.fields(), this.given()) : undefined;
      await this.requests.answer(this.question().id, action, content);
    } catch (error) {
      this.problem.set(failureText(error, 'The answer could not be sent. Try again.'));
    } finally {
      this.isBusy.set(false);
    }
  }
}
