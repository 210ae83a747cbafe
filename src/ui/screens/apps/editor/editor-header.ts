/*
 * Backs the header of the app editor: it offers what can be done with the whole app and hands each
 * action to an injected service, so it keeps no state of its own. Signals of the open app decide
 * which mode shows and which menu entry is disabled. A choice in the menu comes back to `run` as
 * the id of its entry.
 */
import { Component, computed, inject } from '@angular/core';

import { AiAvailabilityDirective } from '../../../kit/ai/ai-availability';
import { IconComponent } from '../../../kit/icon/icon';
import { formatShortcutLabel } from '../../../kit/keyboard/platform';
import { ActionMenuComponent } from '../../../kit/menu/action-menu';
import type { ActionMenuItem } from '../../../kit/menu/menu-entries';
import { RecordHeaderComponent } from '../../../kit/page/record-header';
import { AppActions } from './app-actions';
import { AppAi } from './app-ai';
import { AppSaving } from './app-saving';
import { OpenApp } from './open-app';

/** What can be done with the app as a whole. */
@Component({
  selector: 'qx-editor-header',
  imports: [ActionMenuComponent, AiAvailabilityDirective, IconComponent, RecordHeaderComponent],
  templateUrl: './editor-header.html',
  styleUrl: './editor-header.css',
})
export class EditorHeaderComponent {
  protected readonly open = inject(OpenApp);
  protected readonly actions = inject(AppActions);
  protected readonly ai = inject(AppAi);
  protected readonly saving = inject(AppSaving);

  protected readonly isEditMode = computed(() => this.open.selectedId() !== null);
  protected readonly saveKeys = formatShortcutLabel('mod+S');

  protected readonly menu = computed((): readonly ActionMenuItem[] => {
    // Spread into the publish entry alone: it is disabled while there are unsaved changes, but
    // deleting stays possible then.
    const whenStored = { disabled: this.open.dirty(), hint: 'For the app as it is saved' };
    return [
      { id: 'publish', label: 'Publish to Marketplace', icon: 'store', ...whenStored },
      { id: 'delete', label: 'Delete App', icon: 'trash', danger: true, startsGroup: true },
    ];
  });

  /**
   * An id other than 'publish' deletes the app, so a further menu entry needs a branch of its own
   * here.
   */
  protected run(id: string): void {
    if (id === 'publish') void this.actions.publishToMarketplace();
    else void this.saving.deleteCurrent();
  }
}
