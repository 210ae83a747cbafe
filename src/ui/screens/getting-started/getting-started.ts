/*
 * Shows the setup page and leaves its course to a `Setup` that the component provides itself, so
 * each instance of the page has its own state. Creating the component starts the loading; the
 * template then reads the signals of `setup`. Leaving the engine step joins the two sides: `Setup`
 * decides, and the panel for local models installs.
 */
import { Component, computed, inject, viewChild } from '@angular/core';
import { RouterLink } from '@angular/router';

import { IconComponent } from '../../kit/icon/icon';
import { PageStateComponent } from '../../kit/page/page-state';
import { AppInfoStore } from '../../services/app-info-store';
import { OllamaSetupPanelComponent } from './local-models/ollama-setup-panel';
import { OnboardingRolePresets } from './role-presets';
import { ENGINE, READY, ROLE, Setup, WORKSPACE } from './setup';
import { WorkspaceStepComponent } from './workspace-step';

/** Sets Orvane up in four steps, each of which can be skipped. */
@Component({
  selector: 'qx-getting-started',
  imports: [
    IconComponent,
    OllamaSetupPanelComponent,
    PageStateComponent,
    RouterLink,
    WorkspaceStepComponent,
  ],
  providers: [Setup],
  templateUrl: './getting-started.html',
  styleUrls: ['./getting-started.css', './step.css'],
})
export default class GettingStartedComponent {
  protected readonly setup = inject(Setup);
  protected readonly appInfo = inject(AppInfoStore).info;
  /**
   * Undefined while the template does not show the panel.
   */
  private readonly localModels = viewChild(OllamaSetupPanelComponent);

  protected readonly presets = OnboardingRolePresets;
  protected readonly steps = [
    'Choose your role',
    'Configure AI engine',
    'Prepare workspace',
    'Ready',
  ];
  /**
   * A template reaches only members of its class, so the imported step constants are passed on
   * here.
   */
  protected readonly at = { ROLE, ENGINE, WORKSPACE, READY };

  protected readonly engineLabel = computed(() => {
    if (this.setup.preparingDefaultModel()) return 'Preparing local AI…';
    return this.setup.downloadDefaultModel() ? 'Download & continue' : 'Continue with cloud AI';
  });

  constructor() {
    void this.setup.load();
  }

  protected async continueToWorkspaceStep(): Promise<void> {
    // `Setup` gets a function instead of the panel and need not know the component. Without a
    // panel the result is undefined, which the comparison with `true` turns into "not installed".
    await this.setup.continueToWorkspaceStep(
      async () => (await this.localModels()?.installDefaultModel()) === true,
    );
  }
}
