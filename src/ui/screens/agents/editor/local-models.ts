import { Component, inject } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import { FieldErrorComponent } from '../../../kit/small/field-error';
import { ModelClassificationListComponent } from '../models/model-classification-list';
import { TestResultComponent } from '../test-result';
import { AgentDraft } from './agent-draft';
import { DraftModels } from './draft-models';
import { DraftTest } from './draft-test';

/**
 * The models of the local runtime. The panel that installs and removes them takes the place of this
 * list once it exists: its outputs go to `onOllamaInstalledModelsChanged`,
 * `onModelClassificationRequested` and `openClassifyDialog` of `DraftModels`.
 */
@Component({
  selector: 'qx-local-models',
  imports: [
    FieldErrorComponent,
    IconComponent,
    ModelClassificationListComponent,
    TestResultComponent,
  ],
  template: `
    <p class="qx-hint">
      Start Ollama, and Orvane finds the models that it has. New ones come with
      <code>ollama pull</code> and their name.
    </p>
    <button
      type="button"
      class="qx-button first-step"
      [attr.aria-disabled]="test.testing()"
      (click)="find()"
    >
      <qx-icon
        [name]="test.testing() ? 'loader' : 'search'"
        [size]="15"
        [class.qx-spin]="test.testing()"
      />
      {{ test.testing() ? 'Looking…' : 'Find installed models' }}
    </button>
    @if (test.result(); as result) {
      <qx-test-result [result]="result" />
    }
    @if (draft.form().models.length > 0) {
      <qx-model-classification-list
        iconName="monitor"
        [models]="draft.form().models"
        [classifications]="draft.form().modelClassifications"
        [suggestions]="draft.classificationSuggestions()"
        (classify)="models.openClassifyDialog($event)"
        (accept)="models.acceptSuggestion($event)"
      />
    }
    <qx-field-error [message]="draft.fieldErrors().modelClassification ?? ''" />
  `,
  styleUrl: './editor-tab.css',
  styles: `
    .first-step {
      justify-self: start;
      min-width: 12rem;
    }
  `,
})
export class LocalModelsComponent {
  protected readonly draft = inject(AgentDraft);
  protected readonly models = inject(DraftModels);
  protected readonly test = inject(DraftTest);

  protected async find(): Promise<void> {
    await this.test.run();
    const { models } = this.draft.form();
    this.models.onOllamaInstalledModelsChanged([...models, ...this.test.found()]);
  }
}
