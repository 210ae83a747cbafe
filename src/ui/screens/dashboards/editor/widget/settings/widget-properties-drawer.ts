/*
 * Shows the settings of a widget in five tabs and closes with the edited widget, or with nothing
 * when cancelled. The draft, the choices and the sample are provided by this component, so each
 * opened drawer has its own and the tabs inside it share them. Opening it starts loading the
 * choices and tries the source where the type of widget needs that. Edits gather in the draft,
 * which outlives a change of tab, and only saveChanges() hands them out.
 */
import { DialogRef } from '@angular/cdk/dialog';
import { Component, inject, signal } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';

import type { DashboardWidget } from '#shared/dashboards/definition';

import { IconComponent } from '../../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../../kit/icon/icon-button';
import { TabDirective, TabsDirective } from '../../../../../kit/tabs/tabs';
import { countAsOverlay } from '../../../../../services/overlay-presence';
import { ActionsTabComponent } from './actions-tab';
import { DataTabComponent } from './data-tab';
import { DisplayTabComponent } from './display-tab';
import { GeneralTabComponent } from './general-tab';
import { QueryTabComponent } from './query-tab';
import { SettingsChoices } from './settings-choices';
import { SourceSample } from './source-sample';
import { WidgetDraft } from './widget-draft';

/**
 * The constant ids give the tab signal its type. A new entry also needs a case in the template, or
 * its tab stays blank.
 */
const TABS = [
  { id: 'general', label: 'General' },
  { id: 'data', label: 'Data' },
  { id: 'query', label: 'Query' },
  { id: 'display', label: 'Display' },
  { id: 'actions', label: 'Actions' },
] as const;

/** Edits a copy of one widget. Closes with it once the changes are applied. */
@Component({
  selector: 'qx-widget-properties-drawer',
  imports: [
    ActionsTabComponent,
    DataTabComponent,
    DisplayTabComponent,
    GeneralTabComponent,
    IconButtonComponent,
    IconComponent,
    QueryTabComponent,
    TabDirective,
    TabsDirective,
  ],
  providers: [SettingsChoices, SourceSample, WidgetDraft],
  host: {
    class: 'qx-dialog',
    '(keydown.control.enter)': 'saveChanges()',
    '(keydown.meta.enter)': 'saveChanges()',
  },
  template: `
    <header class="qx-dialog-header">
      <qx-icon name="sliders" [size]="20" />
      <div>
        <h2>Widget Settings</h2>
        <p>{{ draft.widget().title }}</p>
      </div>
      <button qxIconButton="x" label="Close" (click)="close()"></button>
    </header>
    <div qxTabs aria-label="Widget Settings">
      @for (entry of tabs; track entry.id) {
        <button [qxTab]="tab() === entry.id" (click)="tab.set(entry.id)">{{ entry.label }}</button>
      }
    </div>
    <div class="qx-dialog-body" role="tabpanel">
      @switch (tab()) {
        @case ('general') {
          <qx-widget-general-tab />
        }
        @case ('data') {
          <qx-widget-data-tab (leave)="close()" />
        }
        @case ('query') {
          <qx-widget-query-tab />
        }
        @case ('display') {
          <qx-widget-display-tab />
        }
        @case ('actions') {
          <qx-widget-actions-tab />
        }
      }
    </div>
    <footer class="qx-dialog-footer">
      <button type="button" class="qx-button qx-button-ghost" (click)="close()">Cancel</button>
      <button type="button" class="qx-button qx-button-primary" (click)="saveChanges()">
        Apply Changes
      </button>
    </footer>
  `,
  styles: `
    /* One height for all tabs: nothing jumps when another one is chosen. */
    :host {
      width: min(52rem, calc(100vw - 2rem));
      height: 46rem;
    }

    .qx-tabs {
      flex: none;
      padding-inline: var(--qx-space-5);
    }

    .qx-dialog-body {
      padding-top: var(--qx-space-4);
    }
  `,
})
export class WidgetPropertiesDrawerComponent {
  protected readonly draft = inject(WidgetDraft);
  private readonly sample = inject(SourceSample);
  /**
   * The type is that of the result: the widget when applied, undefined when closed without.
   */
  private readonly dialog = inject<DialogRef<DashboardWidget>>(DialogRef);

  protected readonly tabs = TABS;
  protected readonly tab = signal<(typeof TABS)[number]['id']>('general');

  /**
   * Has to stay in the constructor, as inject() and takeUntilDestroyed() without an argument work
   * only in an injection context.
   */
  constructor() {
    countAsOverlay();
    // Not waited for: the drawer opens at once and the lists fill in as answers arrive.
    inject(SettingsChoices).load();
    const { type } = this.draft.widget();
    // Static widgets read nothing, so there is no source to try. Failures end up in the error
    // signals of the sample, so the promise can be left alone.
    if (!this.draft.isStatic()) void this.sample.detectFields();
    // These types ask the source a second time for their columns. A table thus makes two requests
    // on opening, a kpi one and a markdown widget none.
    if (type === 'table' || type === 'list') void this.sample.loadColumns();
    // A click beside the dialog never costs what was entered.
    this.dialog.backdropClick.pipe(takeUntilDestroyed()).subscribe(() => {
      // With changes in the draft the click does nothing, and the user has to choose Cancel or
      // Apply Changes.
      if (!this.draft.isChanged()) this.close();
    });
  }

  protected saveChanges(): void {
    // Fields for numbers tell what was typed once they are left, which the keys for saving don't do.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
    // Must follow the blur, or a number still being typed would be missing from the result.
    this.dialog.close(this.draft.result());
  }

  /**
   * Passes no result, which tells the opener that nothing is to be changed.
   */
  protected close(): void {
    this.dialog.close();
  }
}
