/*
 * Shows what an agent asks to do, as a command or a path and, where there is one, a diff, and
 * emits the user's decision. Rejecting and allowing once are offered for each request; the wider
 * permissions appear when the request brings a label for them. The agent's texts go through the
 * exact-text component, which makes hidden signs visible. Nothing is sent from here: the parent
 * handles the decision and sets disabled.
 */
import { Component, booleanAttribute, computed, input, output } from '@angular/core';

import type { AgentApprovalRequest, ApprovalDecision } from '#shared/agent/requests';

import { DiffEditorComponent } from '../../code-editor/diff-editor';
import { IconComponent } from '../../icon/icon';
import { ExactTextComponent } from './exact-text';

/** What an agent wants to do, and the ways to allow it. */
@Component({
  selector: 'qx-approval-answer',
  imports: [DiffEditorComponent, ExactTextComponent, IconComponent],
  template: `
    <p class="description"><qx-exact-text [text]="request().description" /></p>
    @if (request().command; as command) {
      <pre
        class="qx-output"
      >@if (request().action === 'run_command') {<span aria-hidden="true">$ </span>}<qx-exact-text [text]="command" /></pre>
    } @else if (request().path) {
      <p class="path">
        <qx-icon name="file" [size]="14" /><qx-exact-text [text]="request().path ?? ''" />
      </p>
    }
    @if (request().change; as change) {
      <qx-diff-editor
        passage
        [path]="request().path ?? ''"
        [original]="change.before"
        [modified]="change.after"
      />
    }
    <div class="buttons">
      <button
        type="button"
        class="qx-button qx-button-ghost first"
        [attr.aria-disabled]="disabled()"
        (click)="decide('reject')"
      >
        <qx-icon name="cancel" [size]="14" />
        Reject
      </button>
      @for (answer of wideAnswers(); track answer.decision) {
        <button
          type="button"
          class="qx-button"
          [title]="answer.meaning"
          [attr.aria-disabled]="disabled()"
          (click)="decide(answer.decision)"
        >
          {{ answer.label }}
        </button>
      }
      <button
        type="button"
        class="qx-button qx-button-primary"
        [attr.aria-disabled]="disabled()"
        (click)="decide('approve')"
      >
        <qx-icon name="check" [size]="14" />
        Allow once
      </button>
    </div>
    @if (hint().length > 0) {
      <p class="hint">
        @for (part of hint(); track $index) {
          @if ($index % 2 === 1) {
            <code>{{ part }}</code>
          } @else {
            {{ part }}
          }
        }
      </p>
    }
  `,
  styleUrl: './request-answer.css',
})
export class ApprovalAnswerComponent {
  readonly request = input.required<AgentApprovalRequest>();
  readonly disabled = input(false, { transform: booleanAttribute });
  readonly decided = output<ApprovalDecision>();

  /** Those that allow more than this one action. */
  protected readonly wideAnswers = computed(() => {
    const { alwaysLabel, similarLabel } = this.request();
    // The const assertion keeps the decision a literal type, as decide requires; a plain string
    // would not be accepted.
    const always = {
      decision: 'approve_always',
      label: 'Always allow',
      meaning: `Add ${alwaysLabel} to this agent's allowed commands`,
    } as const;
    const similar = {
      decision: 'approve_similar',
      label: 'Allow for this run',
      meaning: `Approve ${similarLabel} until this run ends`,
    } as const;
    // A missing or empty label drops its button. With both labels, "Always allow" stands before
    // "Allow for this run".
    return [...(alwaysLabel ? [always] : []), ...(similarLabel ? [similar] : [])];
  });
  /** What the widest of the offered answers means. Every second part is code. */
  protected readonly hint = computed(() => {
    const { alwaysLabel, similarLabel } = this.request();
    // Checked first, so with both labels the hint explains the permanent permission and leaves the
    // other to its tooltip.
    if (alwaysLabel) {
      // The backticks come from the label. If it is `npm test` in backticks, the split gives three
      // parts, and the one at index 1 is drawn as code. A label without backticks gives a single
      // plain part.
      return `"Always allow" adds ${alwaysLabel} to this agent's allowed commands, so it is never asked again.`.split(
        '`',
      );
    }
    // An empty list removes the whole hint paragraph.
    return similarLabel
      ? `"Allow for this run" also approves ${similarLabel} until this run ends.`.split('`')
      : [];
  });

  protected decide(decision: ApprovalDecision): void {
    // The buttons carry aria-disabled and not the disabled attribute, so they keep the focus but
    // still fire clicks. This check is what holds a click back.
    if (!this.disabled()) this.decided.emit(decision);
  }
}
