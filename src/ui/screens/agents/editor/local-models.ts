/*
 * Shows the address of the local Ollama and its setup panel. The panel gets address, headers and
 * classifications from the shared draft, and its events go to DraftModels, which writes back to
 * that draft, so changes return to the panel as inputs.
 */
import { Component, inject } from '@angular/core';

import { OllamaSetupPanelComponent } from '../../getting-started/local-models/ollama-setup-panel';
import { AgentDraft } from './agent-draft';
import { DraftModels } from './draft-models';

/** The models of the local runtime, which is what the agent has. */
@Component({
  selector: 'qx-local-models',
  imports: [OllamaSetupPanelComponent],
  template: `
    <div class="qx-field address">
      <label class="qx-label" for="local-url">Base URL</label>
      <input
        #url
        id="local-url"
        class="qx-input"
        type="text"
        inputmode="url"
        placeholder="The Ollama on this machine"
        autocomplete="off"
        spellcheck="false"
        [value]="draft.form().baseUrl"
        (input)="draft.set({ baseUrl: url.value })"
      />
    </div>
    <qx-ollama-setup-panel
      [baseUrl]="draft.form().baseUrl"
      [headers]="draft.form().extraHeaders"
      [classifications]="draft.form().modelClassifications"
      (installedModelsChanged)="models.onOllamaInstalledModelsChanged($event)"
      (classificationRequested)="models.onModelClassificationRequested($event)"
      (classify)="models.openClassifyDialog($event)"
    />
  `,
  styleUrl: './editor-tab.css',
  styles: `
    .address {
      max-width: 30rem;
    }
  `,
})
export class LocalModelsComponent {
  protected readonly draft = inject(AgentDraft);
  /**
   * Handles the three events of the panel: a changed set of installed models, a new model to
   * classify, and a request to classify one again.
   */
  protected readonly models = inject(DraftModels);
}
