/*
 * Lets the user write the request body of an endpoint and the paths at which its answer and token
 * counts are found. Each input event goes straight into the shared draft, and the fields are drawn
 * from that draft again, so the component has no form state of its own. The list of problems
 * follows the text as it is typed, while the error at the bottom comes from the draft and stays
 * until it is cleared. The body and the answer path therefore also call clear when they change.
 */
import { Component, computed, inject } from '@angular/core';

import { CUSTOM_PROTOCOL_PLACEHOLDERS } from '#shared/ai/custom-protocol';

import { IconComponent } from '../../../kit/icon/icon';
import { FieldErrorComponent } from '../../../kit/small/field-error';
import { AgentDraft } from './agent-draft';
import { customProtocolProblems } from './agent-form';

/** Describes the requests and answers of an endpoint that speaks no known protocol. */
@Component({
  selector: 'qx-custom-protocol',
  imports: [FieldErrorComponent, IconComponent],
  template: `
    <h3>Describe this endpoint</h3>
    <p class="qx-hint">
      Orvane sends the body below and reads the reply from the path you give. Replies arrive
      complete rather than word by word, because an unknown format cannot be streamed reliably.
    </p>
    <div class="fields">
      <div class="qx-field">
        <label class="qx-label" for="custom-body">Request body</label>
        <textarea
          #body
          id="custom-body"
          class="qx-input code"
          rows="7"
          spellcheck="false"
          [value]="draft.form().customRequestTemplate"
          (input)="draft.set({ customRequestTemplate: body.value }); clear()"
        ></textarea>
      </div>
      <dl>
        @for (placeholder of placeholders; track placeholder.token) {
          <dt>
            <code>{{ placeholder.token }}</code>
          </dt>
          <dd>{{ placeholder.describes }}</dd>
        }
      </dl>
    </div>
    <div class="fields three">
      <div class="qx-field">
        <label class="qx-label" for="custom-answer">Answer path</label>
        <input
          #answer
          id="custom-answer"
          class="qx-input code"
          autocomplete="off"
          spellcheck="false"
          [value]="draft.form().customResponseTextPath"
          (input)="draft.set({ customResponseTextPath: answer.value }); clear()"
        />
        <p class="qx-hint">Where the reply text sits in the response. Numbers step into lists.</p>
      </div>
      <div class="qx-field">
        <label class="qx-label" for="custom-prompt-tokens">
          Prompt tokens path <span class="optional">(optional)</span>
        </label>
        <input
          #promptTokens
          id="custom-prompt-tokens"
          class="qx-input code"
          autocomplete="off"
          spellcheck="false"
          [value]="draft.form().customPromptTokensPath"
          (input)="draft.set({ customPromptTokensPath: promptTokens.value })"
        />
      </div>
      <div class="qx-field">
        <label class="qx-label" for="custom-reply-tokens">
          Reply tokens path <span class="optional">(optional)</span>
        </label>
        <input
          #replyTokens
          id="custom-reply-tokens"
          class="qx-input code"
          autocomplete="off"
          spellcheck="false"
          [value]="draft.form().customCompletionTokensPath"
          (input)="draft.set({ customCompletionTokensPath: replyTokens.value })"
        />
      </div>
    </div>
    @if (problems().length > 0) {
      <ul class="problems">
        @for (problem of problems(); track problem) {
          <li>{{ problem }}</li>
        }
      </ul>
    } @else {
      <p class="complete">
        <qx-icon name="check-circle" [size]="14" />The description is complete. Test it to see
        whether the endpoint agrees.
      </p>
    }
    <qx-field-error [message]="draft.fieldErrors().customProtocol ?? ''" />
  `,
  styleUrl: './editor-tab.css',
  styles: `
    :host {
      gap: var(--qx-space-3);
      padding: var(--qx-space-4);
      border-radius: var(--qx-radius);
      background: var(--qx-surface-2);
    }

    dl {
      display: grid;
      align-content: center;
      margin: 0;
      font-size: var(--qx-type-small);
    }

    dd {
      margin: 0 0 var(--qx-space-2);
      color: var(--qx-text-muted);
    }

    .problems,
    .complete {
      font-size: var(--qx-type-small);
    }

    .problems {
      padding-inline-start: 1.1rem;
      color: var(--qx-warning);
      list-style: disc;
    }

    .complete {
      display: flex;
      gap: var(--qx-space-2);
      color: var(--qx-success);
    }
  `,
})
export class CustomProtocolComponent {
  /**
   * Shared with the rest of the editor. Text entered here is in the same form that is tested and
   * saved, with no step to confirm it.
   */
  protected readonly draft = inject(AgentDraft);
  protected readonly placeholders = CUSTOM_PROTOCOL_PLACEHOLDERS;
  /**
   * Uses the same check that blocks the save, so "complete" here means that this check has no
   * complaint. It says nothing of whether the endpoint answers, which takes a test. The messages
   * also serve as track keys in the list, so they should differ from one another.
   */
  protected readonly problems = computed(() => customProtocolProblems(this.draft.form()));

  /**
   * Called after the draft has been set, for the two fields that the check reads. The token paths
   * skip it because they are optional and cannot cause this error. Without it, an old message
   * would stay below a description that has since been put right.
   */
  protected clear(): void {
    this.draft.clearFieldError('customProtocol');
  }
}
