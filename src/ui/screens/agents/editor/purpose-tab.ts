/*
 * Shows the models held by the shared AgentDraft and lets the user say what each is for. The tab
 * keeps no state of its own: the template reads the draft's form, suggestions and field errors,
 * and hands classify and accept events from the list to DraftModels with the model name. With no
 * models in the form, an empty state takes the place of the list, and its button switches the
 * draft's active tab to 'access'.
 */
import { Component, inject } from '@angular/core';

import { counted } from '#shared/text/counted';

import { IconComponent } from '../../../kit/icon/icon';
import { PageStateComponent } from '../../../kit/page/page-state';
import { FieldErrorComponent } from '../../../kit/small/field-error';
import { ModelClassificationListComponent } from '../models/model-classification-list';
import { AgentDraft } from './agent-draft';
import { DraftModels } from './draft-models';

/** What each model of the agent is for. */
@Component({
  selector: 'qx-purpose-tab',
  imports: [
    FieldErrorComponent,
    IconComponent,
    ModelClassificationListComponent,
    PageStateComponent,
  ],
  template: `
    <section>
      <div class="head">
        <h3>Classify each model</h3>
        <span class="qx-badge">{{ counted(draft.form().models.length, 'model') }}</span>
      </div>
      <p class="qx-hint">
        Choose every capability that applies. Orvane uses these selections everywhere: Chat models
        in Assistant, Coding models in Orvane IDE and Projects, and Embeddings models in Knowledge.
      </p>
      @if (draft.form().models.length > 0) {
        <qx-model-classification-list
          class="first-step"
          [models]="draft.form().models"
          [classifications]="draft.form().modelClassifications"
          [suggestions]="draft.classificationSuggestions()"
          [iconName]="draft.agentType() === 'remote' ? 'cloud' : 'monitor'"
          (classify)="models.openClassifyDialog($event)"
          (accept)="models.acceptSuggestion($event)"
        />
      } @else {
        <qx-page-state
          class="first-step"
          kind="empty"
          icon="layers"
          title="Add models first"
          message="Open Headers & Models, add the models exposed by this Agent, then return here to classify them."
          actionLabel="Add models"
          actionIcon="plus"
          (action)="draft.activeTab.set('access')"
        />
      }
      <qx-field-error [message]="draft.fieldErrors().modelClassification ?? ''" />
      @if (draft.embeddingsBlocked()) {
        <p class="qx-hint note">
          <qx-icon name="info" [size]="14" />Models for embeddings need the OpenAI Compatible
          protocol.
        </p>
      }
    </section>
  `,
  styleUrl: './editor-tab.css',
  styles: `
    .head {
      display: flex;
      align-items: center;
      gap: var(--qx-space-2);
    }

    .head + .qx-hint {
      max-width: 75ch;
      margin-top: calc(-1 * var(--qx-space-2));
    }

    .note {
      display: flex;
      gap: var(--qx-space-2);
    }
  `,
})
export class PurposeTabComponent {
  /**
   * Both the list and the empty state hang on form().models, so adding the first model elsewhere
   * in the editor swaps one for the other here. The list and the empty state both carry the
   * first-step class, so whichever is rendered has it.
   */
  protected readonly draft = inject(AgentDraft);
  /**
   * Receives the two requests of the list: one opens the dialog for a model, the other takes over
   * its suggestion without asking.
   */
  protected readonly models = inject(DraftModels);
  /**
   * A template reaches only members of its class, so the imported function needs this field.
   */
  protected readonly counted = counted;
}
