/*
 * Shows the page on which a user describes a document and has it written. The component keeps no
 * state: the text field and the examples write into `ai.prompt`, the button and the shortcuts
 * Control+Enter and Meta+Enter call `ai.generate`, and `ai.generating` makes the field read-only
 * and turns the icon. The result does not come back here, since the service puts it straight into
 * the open template.
 */
import { Component, inject } from '@angular/core';

import { AiAvailabilityDirective } from '../../../../../kit/ai/ai-availability';
import { IconComponent } from '../../../../../kit/icon/icon';
import { OpenTemplate } from '../open-template';
import { TemplateAi } from '../template-ai';

/**
 * A click replaces the text in the field and sends nothing, so the user can still change it. The
 * label is both the text of the button and its key in the loop, so it must be unique.
 */
const EXAMPLES = [
  {
    label: 'Commercial Invoice',
    prompt: 'Create a professional commercial invoice with itemized table and total in SAR',
  },
  {
    label: 'Project Proposal',
    prompt: 'Create a project proposal with deliverables, milestones, and price quotation',
  },
  { label: 'Certificate', prompt: 'Create a certificate of completion for technical audit' },
];

/** Has the open template written from a description. */
@Component({
  selector: 'qx-template-copilot',
  imports: [AiAvailabilityDirective, IconComponent],
  host: { '(keydown.control.enter)': 'ai.generate()', '(keydown.meta.enter)': 'ai.generate()' },
  template: `
    <h2><qx-icon name="sparkles" [size]="16" />AI Document Generator & Refinement</h2>
    <p>
      Describe the document you need in plain language. AI will generate layout, sections, itemized
      tables, and bound variables automatically.
    </p>
    <textarea
      #prompt
      class="qx-input"
      rows="6"
      aria-label="What the document is for"
      placeholder="e.g. An offer with a table of positions, the total, and room for a signature"
      [readOnly]="ai.generating()"
      [value]="ai.prompt()"
      (input)="ai.prompt.set(prompt.value)"
    ></textarea>
    <div class="examples">
      @for (example of examples; track example.label) {
        <button
          type="button"
          class="qx-button qx-button-small"
          [disabled]="ai.generating()"
          (click)="ai.prompt.set(example.prompt)"
        >
          {{ example.label }}
        </button>
      }
    </div>
    <button
      type="button"
      class="qx-button run"
      qxAiAvailability
      [attr.aria-disabled]="!ai.prompt().trim() || ai.generating() || open.locked()"
      (click)="ai.generate()"
    >
      <qx-icon
        [name]="ai.generating() ? 'spinner' : 'sparkles'"
        [size]="15"
        [class.qx-spin]="ai.generating()"
      />
      {{ ai.generating() ? 'Generating Document...' : 'Generate Document' }}
    </button>
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      gap: var(--qx-space-3);
      align-items: start;
      padding: var(--qx-space-5);
      overflow: auto;
    }

    h2 {
      display: flex;
      gap: var(--qx-space-2);
      align-items: center;
      font-size: var(--qx-type-title);
    }

    h2 qx-icon {
      color: var(--qx-accent);
    }

    p {
      max-width: 38rem;
      color: var(--qx-text-muted);
    }

    textarea {
      flex: none;
      width: 100%;
      max-width: 38rem;
      resize: vertical;
    }

    .examples {
      display: flex;
      flex-wrap: wrap;
      gap: var(--qx-space-2);
    }
  `,
})
export class TemplateCopilotComponent {
  protected readonly ai = inject(TemplateAi);
  /**
   * Read only for the state of the run button. `generate` asks for the lock again when it is
   * called.
   */
  protected readonly open = inject(OpenTemplate);
  /**
   * Angular templates reach members of the class, not constants of the module.
   */
  protected readonly examples = EXAMPLES;
}
