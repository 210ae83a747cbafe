/*
 * Lists models with their present use, or with a suggestion where none is set, and tells the
 * parent which model the user acts on. It changes no data itself: the rows are computed from the
 * inputs, and the parent answers the classify and accept events by passing in new ones. A
 * suggestion is offered only while a model has no classification.
 */
import { Component, computed, input, output } from '@angular/core';

import { MODEL_CAPABILITY_SHORT_LABELS } from '#shared/ai/model-capabilities';
import type { ModelCapability, ModelClassifications } from '#shared/records/provider';

import { IconComponent } from '../../../kit/icon/icon';
import type { IconName } from '../../../kit/icon/icons';

/**
 * Joins labels as in 'Chat and Vision'. An empty list gives an empty string, which the template
 * takes as no suggestion.
 */
const enumeration = new Intl.ListFormat('en-GB');

/** The models of an agent with what each is for. The first one is the default. */
@Component({
  selector: 'qx-model-classification-list',
  imports: [IconComponent],
  template: `
    <ul>
      @for (row of rows(); track row.model) {
        <li>
          <qx-icon [name]="iconName()" [size]="16" />
          <div>
            <code>{{ row.model }}</code>
            @if ($first) {
              <span class="default">default</span>
            }
            <p>
              @for (label of row.labels; track label) {
                <span class="qx-badge">{{ label }}</span>
              } @empty {
                <span class="open">Not classified yet.</span>
                @if (row.suggested) {
                  Suggested: {{ row.suggested }}.
                }
              }
            </p>
          </div>
          @if (row.labels.length === 0 && row.suggested) {
            <button
              type="button"
              class="qx-button qx-button-small accept"
              [attr.aria-label]="'Use ' + row.suggested + ' for ' + row.model"
              (click)="takeSuggestion($event, row.model)"
            >
              Use {{ row.suggested }}
            </button>
          }
          <button
            type="button"
            class="qx-button qx-button-ghost qx-button-small"
            [attr.aria-label]="
              row.labels.length > 0
                ? 'Edit classification for ' + row.model
                : 'Classify ' + row.model
            "
            (click)="classify.emit(row.model)"
          >
            {{ row.labels.length > 0 ? 'Edit' : 'Classify' }}
          </button>
        </li>
      }
    </ul>
  `,
  styles: `
    ul {
      border: 1px solid var(--qx-border);
      border-radius: var(--qx-radius);
    }

    li {
      display: flex;
      align-items: center;
      gap: var(--qx-space-2);
      min-height: 3.5rem;
      padding: var(--qx-space-2) var(--qx-space-3);
      font-size: var(--qx-type-control);
    }

    li + li {
      border-top: 1px solid var(--qx-border);
    }

    li > qx-icon {
      margin-inline-end: var(--qx-space-1);
      color: var(--qx-text-muted);
    }

    div {
      flex: 1;
      min-width: 0;
    }

    code {
      margin-inline-end: var(--qx-space-1);
      font-weight: 600;
      overflow-wrap: anywhere;
    }

    .default {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    p {
      display: flex;
      flex-wrap: wrap;
      gap: var(--qx-space-1);
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    .open {
      color: var(--qx-warning);
    }
  `,
})
export class ModelClassificationListComponent {
  /**
   * The order matters, because the first row is marked as default. Names should be distinct, as
   * rows are tracked by them.
   */
  readonly models = input.required<readonly string[]>();
  /**
   * Looked up by model name. A missing entry and an empty list both show as not classified.
   */
  readonly classifications = input.required<ModelClassifications>();
  /**
   * Optional: with the empty default no row offers a button to accept.
   */
  readonly suggestions = input<Readonly<Record<string, readonly ModelCapability[]>>>({});
  readonly iconName = input<IconName>('cloud');
  /** The user wants to say what a model is for. */
  readonly classify = output<string>();
  /** What is suggested for a model is right. */
  readonly accept = output<string>();

  /**
   * Labels stay a list, since each becomes a badge, while suggestions are joined into one text
   * that serves the hint, the button and its accessible name.
   */
  protected readonly rows = computed(() =>
    this.models().map((model) => ({
      model,
      labels: labelsOf(this.classifications()[model]),
      suggested: enumeration.format(labelsOf(this.suggestions()[model])),
    })),
  );

  /** The button goes with its suggestion: the focus moves on to the next one. */
  protected takeSuggestion({ currentTarget }: Event, model: string): void {
    // The search stays within this list, so accept buttons elsewhere on the page are not touched.
    const list = currentTarget instanceof Element ? currentTarget.closest('ul') : null;
    const buttons = [...(list?.querySelectorAll<HTMLElement>('.accept') ?? [])];
    // Takes the first other button in document order: with rows A, B and C, pressing the one of A
    // focuses B. If there is no other, the focus is not moved.
    buttons.find((button) => button !== currentTarget)?.focus();
    // Comes after the focus has moved. Once the parent classifies the model, the pressed button
    // leaves the document, and focus still on it would be lost.
    this.accept.emit(model);
  }
}

/**
 * The default value turns a model without an entry into an empty list, so the callers can pass on
 * a failed lookup as it is.
 */
function labelsOf(capabilities: readonly ModelCapability[] = []): string[] {
  return capabilities.map((capability) => MODEL_CAPABILITY_SHORT_LABELS[capability]);
}
