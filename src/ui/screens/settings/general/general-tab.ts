/*
 * Backs the general page of the settings. Edits live in the shared SettingsForm, and save() sends
 * the 'general' group from there and reports the outcome through PageStatus. The quit box and the
 * reset of the look go through that same save() at once, without waiting for a separate press.
 * Beside that, the page resets or opens the product tours and shows an event count that is asked
 * for once, when it is created.
 */
import { Component, computed, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';

import { DEFAULT_APPEARANCE } from '#shared/appearance';
import { IPC } from '#shared/channels';
import { counted } from '#shared/text/counted';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { IconComponent } from '../../../kit/icon/icon';
import { TourStore } from '../../../kit/tour/tour';
import { IpcClient } from '../../../services/ipc-client';
import { PageStatus } from '../page-status';
import { SettingRowComponent } from '../rows/setting-row';
import { SettingsForm } from '../settings-form';
import { UpdatesSectionComponent } from '../updates/updates-section';
import { LookPickerComponent } from './look-picker';
import { RemoteApprovalsCardComponent } from './remote-approvals-card';

/**
 * The const assertion keeps these as literal setting names, so code that loops over them can use
 * them as typed keys.
 */
const RETENTION = ['logRetentionDays', 'workspaceRetentionDays', 'backupRetentionDays'] as const;

/** What has its place where it is used. */
const ELSEWHERE = [
  { label: 'Git steps', path: '/workflows', query: { configure: 'git-steps' } },
  { label: 'Coding and builds', path: '/workflows', query: { configure: 'agentic-coding' } },
  { label: 'Notification channels', path: '/workflows/notification-channels', query: {} },
];

@Component({
  selector: 'qx-general-tab',
  imports: [
    IconComponent,
    LookPickerComponent,
    RemoteApprovalsCardComponent,
    RouterLink,
    SettingRowComponent,
    UpdatesSectionComponent,
  ],
  templateUrl: './general-tab.html',
  styleUrls: ['../settings-tab.css', './general-tab.css'],
})
export class GeneralTabComponent {
  private readonly form = inject(SettingsForm);
  private readonly status = inject(PageStatus);
  private readonly ipc = inject(IpcClient);
  private readonly confirms = inject(ConfirmService);
  private readonly tours = inject(TourStore);

  protected readonly counted = counted;
  protected readonly retention = RETENTION;
  protected readonly elsewhere = ELSEWHERE;
  protected readonly hasChanges = computed(() => this.form.hasChanges('general'));
  /** What the application has counted since it started. */
  protected readonly eventCount = signal<number | null>(null);

  constructor() {
    // A constructor cannot wait, so the page appears first and the count follows. A failed call is
    // caught inside countEvents, which leaves no unhandled rejection here.
    void this.countEvents();
  }

  /**
   * Resolves to whether the save worked, so that a caller such as saveQuitting can take back its
   * own change.
   */
  protected save(): Promise<boolean> {
    return this.status.follow(this.form.save('general'), {
      done: 'General settings saved.',
      failed: 'General settings could not be saved.',
    });
  }

  /** The box saves itself, so it must not show what was refused. */
  protected async saveQuitting(): Promise<void> {
    // Names this one key only, so other edits that are still unsaved are not part of what is
    // dropped.
    if (!(await this.save())) this.form.forget(['confirmBeforeQuit']);
  }

  protected resetLook(): void {
    // The defaults must be in the form before save() runs, because save() is given no values of
    // its own.
    this.form.change(DEFAULT_APPEARANCE);
    void this.save();
  }

  protected async resetTours(): Promise<void> {
    const confirmed = await this.confirms.confirm({
      title: 'Reset Tour Progress',
      message:
        'Are you sure you want to reset all product tour completion tracking? You will be able to replay every guided journey from the start.',
      confirmText: 'Reset All',
      danger: true,
    });
    // A declined question ends here, before any progress is touched or a message is shown.
    if (!confirmed) return;
    this.tours.resetAllProgress();
    this.status.tell('Product tour progress reset.');
  }

  protected openTours(): void {
    this.tours.openHub();
  }

  private async countEvents(): Promise<void> {
    // A failed call becomes null instead of an error on the page, since the count is only for
    // information.
    const summary = await this.ipc.invoke(IPC.analytics.summary).catch(() => null);
    // Null means that the count is unknown. A count of 0 stays 0, because ?? replaces only null
    // and undefined.
    this.eventCount.set(summary?.totalEventsTracked ?? null);
  }
}
