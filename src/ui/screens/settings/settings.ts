/*
 * Shows the settings page and keeps it in step with its address. The query gives the tab and the
 * setting to look for; effects turn these into a redirect, an open tab or a revealed row, and
 * choosing a tab writes back to the address. The form, governance, backups and status are provided
 * here, so the tabs share one of each and they end with the page. Loading goes through the store,
 * whose signals decide what is drawn.
 */
import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  computed,
  effect,
  inject,
  input,
  linkedSignal,
  untracked,
} from '@angular/core';
import { Router } from '@angular/router';

import { IconComponent } from '../../kit/icon/icon';
import { IconButtonComponent } from '../../kit/icon/icon-button';
import { PageHeaderComponent } from '../../kit/page/page-header';
import { PageStateComponent } from '../../kit/page/page-state';
import { TabDirective, TabsDirective } from '../../kit/tabs/tabs';
import { SettingsStore } from '../../services/settings-store';
import { holdEdits } from '../../services/unsaved-edits';
import { AccessibilityTabComponent } from './accessibility/accessibility-tab';
import { Backups } from './backups/backups';
import { BackupsTabComponent } from './backups/backups-tab';
import { GeneralTabComponent } from './general/general-tab';
import { Governance } from './governance/governance';
import { PageStatus } from './page-status';
import { revealSetting } from './reveal-setting';
import { SecurityTabComponent } from './security/security-tab';
import { SettingsForm } from './settings-form';
import { MOVED_TABS, SETTINGS_TABS, type SettingsTab, tabNamed } from './settings-tabs';
import { WorkerFleetComponent } from './workers/worker-fleet';

/** Everything that people can set, in five tabs. */
@Component({
  selector: 'qx-settings',
  imports: [
    AccessibilityTabComponent,
    BackupsTabComponent,
    GeneralTabComponent,
    IconButtonComponent,
    IconComponent,
    PageHeaderComponent,
    PageStateComponent,
    SecurityTabComponent,
    TabDirective,
    TabsDirective,
    WorkerFleetComponent,
  ],
  providers: [Backups, Governance, PageStatus, SettingsForm],
  templateUrl: './settings.html',
  styleUrl: './settings.css',
})
export default class SettingsComponent {
  private readonly router = inject(Router);
  private readonly injector = inject(Injector);
  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  protected readonly store = inject(SettingsStore);
  protected readonly status = inject(PageStatus);

  /** From the address, which can change while the page is open. */
  readonly tab = input<string>();
  readonly setting = input<string>();

  protected readonly tabs = SETTINGS_TABS;
  /**
   * Can be set by a click at once, and follows the address again when its tab changes.
   */
  protected readonly activeTab = linkedSignal(() => tabNamed(this.tab()));
  /**
   * Settings that are there win over an error, so a failed reload does not take them off the
   * screen. A retry after an error shows as loading.
   */
  protected readonly state = computed(() => {
    if (this.store.settings()) return 'content';
    return this.store.error() && !this.store.loading() ? 'error' : 'loading';
  });

  constructor() {
    const edited = [inject(SettingsForm).isChanged, inject(Governance).hasChanges];
    holdEdits({
      unsaved: computed(() => (edited.some((each) => each()) ? 'The settings page' : undefined)),
    });
    effect(() => {
      const address = MOVED_TABS[this.tab() ?? ''];
      if (address) void this.router.navigateByUrl(address, { replaceUrl: true });
    });
    // Reads the state as well, so a setting asked for during loading is shown once the content is
    // there. What `show` reads must not start this effect again.
    effect(() => {
      const name = this.setting();
      if (name && this.state() === 'content') untracked(() => this.show(name));
    });
    // What one tab had to say is over in the next, also for those who come from the search.
    effect(() => {
      this.activeTab();
      untracked(() => this.status.clear());
    });
    void this.reload();
  }

  protected selectTab(tab: SettingsTab): void {
    this.activeTab.set(tab);
    this.writeAddress({ tab, setting: null });
  }

  protected async reload(): Promise<void> {
    // The page shows what the store says of a failure.
    await this.store.load().catch(() => undefined);
  }

  /**
   * The row may not be drawn yet, so revealing waits for the next render. The injector is passed
   * because this runs outside construction.
   */
  private show(name: string): void {
    afterNextRender(() => revealSetting(this.host, name), { injector: this.injector });
    // So that the same setting can be looked for again.
    this.writeAddress({ setting: null });
  }

  /**
   * Null removes a parameter, the others stay, and no step is added to the history.
   */
  private writeAddress(queryParams: Record<string, string | null>): void {
    void this.router.navigate([], {
      queryParams,
      queryParamsHandling: 'merge',
      replaceUrl: true,
    });
  }
}
