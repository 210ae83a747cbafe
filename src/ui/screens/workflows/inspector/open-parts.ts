import { Injectable, signal } from '@angular/core';

import { toggled } from './step-edits';

/** What the user opened inside the steps. It stays open while the canvas is there. */
@Injectable()
export class OpenParts {
  /** The steps whose run settings are open. */
  readonly advancedStepIds = signal<readonly string[]>([]);
  /** The chosen tab of each step that renders templates. */
  readonly activeTemplateTabs = signal<ReadonlyMap<string, string>>(new Map());

  toggleAdvanced(stepId: string): void {
    this.advancedStepIds.update((open) => toggled(open, stepId));
  }

  showTemplateTab(stepId: string, tabId: string): void {
    this.activeTemplateTabs.update((tabs) => new Map(tabs).set(stepId, tabId));
  }
}
