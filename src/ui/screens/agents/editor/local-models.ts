import { Component, inject } from '@angular/core';

import { FieldErrorComponent } from '../../../kit/small/field-error';
import { OllamaSetupPanelComponent } from '../../getting-started/local-models/ollama-setup-panel';
import { AgentDraft } from './agent-draft';
import { DraftModels } from './draft-models';

/** The models of the local runtime, which is what the agent has. */
@Component({
  selector: 'qx-local-models',
  imports: [FieldErrorComponent, OllamaSetupPanelComponent],
  template: `
    <qx-ollama-setup-panel
      [baseUrl]="draft.form().baseUrl"
      [headers]="draft.form().extraHeaders"
      [classifications]="draft.form().modelClassifications"
      (installedModelsChanged)="models.onOllamaInstalledModelsChanged($event)"
      (classificationRequested)="models.onModelClassificationRequested($event)"
      (classify)="models.openClassifyDialog($event)"
    />
    <qx-field-error [message]="draft.fieldErrors().modelClassification ?? ''" />
  `,
  styleUrl: './editor-tab.css',
})
export class LocalModelsComponent {
  protected readonly draft = inject(AgentDraft);
  protected readonly models = inject(DraftModels);
}
