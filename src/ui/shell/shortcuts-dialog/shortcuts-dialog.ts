/*
 * Shows the shortcuts and the Trust Center as two tabs of one dialog. The groups are computed from
 * the query, so setting that signal is enough to filter them again. Closing goes through the
 * DialogRef, whether by Escape, by close or on the way to the tours.
 */
import { DialogRef } from '@angular/cdk/dialog';
import { Component, afterNextRender, computed, inject, signal, viewChild } from '@angular/core';

import { IconComponent } from '../../kit/icon/icon';
import { IconButtonComponent } from '../../kit/icon/icon-button';
import type { IconName } from '../../kit/icon/icons';
import { SearchFieldComponent } from '../../kit/small/search-field';
import { TabDirective, TabsDirective } from '../../kit/tabs/tabs';
import { TourStore } from '../../kit/tour/tour';
import { TrustCenterPanelComponent } from '../../kit/trust/trust-center-panel';
import { SHORTCUT_CATEGORIES, filterShortcuts } from './shortcut-definitions';

interface HelpTab {
  readonly id: 'shortcuts' | 'trust';
  readonly label: string;
  readonly icon: IconName;
  readonly subtitle: string;
}

const keysTab: HelpTab = {
  id: 'shortcuts',
  label: 'Keyboard Shortcuts',
  icon: 'command',
  subtitle: 'Quick reference for global navigation, AI assistant, IDE, and workflow canvas.',
};

const trustTab: HelpTab = {
  id: 'trust',
  label: 'Trust Center',
  icon: 'shield',
  subtitle: 'What Orvane does with your data, your machine, and your network.',
};

/** The keys that can be pressed, and what happens to the user's data. */
@Component({
  selector: 'qx-shortcuts-dialog',
  imports: [
    IconButtonComponent,
    IconComponent,
    SearchFieldComponent,
    TabDirective,
    TabsDirective,
    TrustCenterPanelComponent,
  ],
  host: { class: 'qx-dialog' },
  templateUrl: './shortcuts-dialog.html',
  styleUrl: './shortcuts-dialog.css',
})
export class ShortcutsDialogComponent {
  private readonly dialog = inject(DialogRef);
  private readonly tours = inject(TourStore);
  /**
   * Undefined while no search field is rendered, hence the optional call when it gets the focus.
   */
  private readonly filter = viewChild(SearchFieldComponent);

  protected readonly tabs = [keysTab, trustTab];
  protected readonly tab = signal(keysTab);
  protected readonly query = signal('');
  /**
   * Groups keep the order of SHORTCUT_CATEGORIES, and those without a hit vanish with their
   * heading: "esc" leaves Global Navigation with one shortcut, "zebra" an empty list.
   */
  protected readonly categories = computed(() => {
    const shortcuts = filterShortcuts(this.query());
    return SHORTCUT_CATEGORIES.map((category) => ({
      ...category,
      shortcuts: shortcuts.filter((shortcut) => shortcut.category === category.id),
    })).filter((category) => category.shortcuts.length > 0);
  });

  constructor() {
    this.dialog.keydownEvents.subscribe(({ key, isComposing }) => {
      // While an input method composes text, Escape belongs to it and must not close the dialog.
      if (key === 'Escape' && !isComposing) this.close();
    });
    // The field doesn't exist yet in the constructor, so the focus waits for the first render.
    afterNextRender(() => this.filter()?.focus());
  }

  protected close(): void {
    this.dialog.close();
  }

  protected openTourHub(): void {
    // Closes first, so that the hub doesn't open while this dialog is still up.
    this.close();
    this.tours.openHub();
  }
}
