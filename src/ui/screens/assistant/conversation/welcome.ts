import { Component, computed, inject, output } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import type { IconName } from '../../../kit/icon/icons';
import { baseName } from '../../workspace/base-name';
import { Draft } from '../composer/draft';
import { ChatContext } from '../context/chat-context';
import { TurnLimit } from '../turns/turn-limit';

interface PromptTemplate {
  readonly label: string;
  readonly icon: IconName;
  readonly text: string;
}

const TEMPLATES: readonly PromptTemplate[] = [
  {
    label: 'Refactor & optimize code',
    icon: 'code',
    text: 'Review and refactor the following code for clarity, performance, and best practices:\n\n```typescript\n// Paste code here\n```',
  },
  {
    label: 'Generate unit & integration tests',
    icon: 'checklist',
    text: 'Generate a comprehensive unit and integration test suite with edge cases and mock fixtures for:\n\n',
  },
  {
    label: 'Diagnose and fix a bug',
    icon: 'bug',
    text: 'Diagnose the root cause and provide a step-by-step fix for this issue:\n\n**Error / Symptom:**\n\n**Relevant Code / Trace:**\n',
  },
  {
    label: 'Design REST / OpenAPI contract',
    icon: 'globe',
    text: 'Draft a type-safe REST API / OpenAPI specification including endpoints, schemas, and error models for:\n\n',
  },
];

/** What an empty chat is about, and how to begin. */
@Component({
  selector: 'qx-welcome',
  imports: [IconComponent],
  template: `
    @if (context.collection(); as collection) {
      <h2>Search all compatible knowledge</h2>
      <p>
        Questions search {{ collection.documents.length }} indexed documents that share
        <strong>{{ collection.model }}</strong>. Results stay inside this collection and identify
        their source document.
      </p>
      <p>{{ pipeline() }}</p>
    } @else if (context.document(); as document) {
      <h2>{{ document.title }}</h2>
      <p>
        Ask anything about this document — answers will be grounded in its content only, not the
        rest of the knowledge base.
      </p>
      <p>{{ pipeline() }}</p>
    } @else if (folder()) {
      <h2>{{ folder() }}</h2>
      <p>
        I have access to this project's file structure and key files. Ask anything about the code,
        architecture, how to add features, or to understand how it works.
      </p>
    } @else {
      <h2>How can Orvane help you today?</h2>
      <p>
        Ask anything directly, or use the context menu next to the composer to ground answers in a
        knowledge document, run a workflow, or automate the desktop.
      </p>
      <div class="templates">
        @for (template of templates; track template.label) {
          <button
            type="button"
            class="qx-button"
            [disabled]="limit.takesNothing()"
            (click)="chosen.emit(template.text)"
          >
            <qx-icon [name]="template.icon" [size]="15" />{{ template.label }}
          </button>
        }
      </div>
    }
  `,
  styles: `
    :host {
      display: grid;
      align-content: end;
      max-width: var(--chat-width);
      min-height: 100%;
      padding-bottom: var(--qx-space-3);
      margin-inline: auto;
    }

    h2 {
      margin-bottom: var(--qx-space-2);
      font-size: var(--qx-type-heading);
      letter-spacing: -0.02em;
      overflow-wrap: anywhere;
    }

    p {
      max-width: 70ch;
      color: var(--qx-text-muted);
      text-wrap: pretty;
    }

    p + p {
      margin-top: var(--qx-space-2);
    }

    .templates {
      display: flex;
      flex-wrap: wrap;
      gap: var(--qx-space-2);
      max-width: 34rem;
      margin-top: var(--qx-space-5);
    }
  `,
})
export class WelcomeComponent {
  protected readonly context = inject(ChatContext);

  protected readonly limit = inject(TurnLimit);
  private readonly draft = inject(Draft);

  /** The text of a prompt to begin with. */
  readonly chosen = output<string>();

  protected readonly templates = TEMPLATES;
  /** How answers from documents come about. */
  protected readonly pipeline = computed(() => {
    const { collection, document, isVerbatim } = this.context;
    const index = collection()?.model ?? document()?.index.indexEmbeddingModel;
    const search = index
      ? `${index} finds the passages`
      : 'The words of your question are searched';
    const model = this.draft.effectiveModel() ?? 'your agent';
    return isVerbatim()
      ? `${search}, and you get them word for word, without a model.`
      : `${search}, and ${model} answers from them.`;
  });
  protected readonly folder = computed(() => baseName(this.context.projectPath() ?? ''));
}
