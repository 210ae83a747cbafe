/*
 * Leads the user through two steps, choosing categories and then confirming by typing a word,
 * before anything is cleared. The selection and the clearing live in a `ClearDataChoice` provided
 * by the dialog itself, so each opening starts afresh. Step changes go through one helper that
 * also resets scrolling and moves the focus. While a clearing runs, going back and cancelling are
 * ignored; the dialog closes itself only when a report comes back.
 */
import { DialogRef } from '@angular/cdk/dialog';
import {
  Component,
  type ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  signal,
  viewChild,
} from '@angular/core';

import { IPC } from '#shared/channels';
import { SYNC_COLLECTION_IDS } from '#shared/channels/sync';
import type { ClearingReport } from '#shared/channels/user-data';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { AccountSessionService } from '../../../services/account-session';
import { IpcClient } from '../../../services/ipc-client';
import { ClearDataChoice, countOf } from './clear-data-choice';

/**
 * Must stay in upper case, since the typed text is upper-cased before the comparison.
 */
const CONFIRM_WORD = 'DELETE';

/** Clears kinds of data of the open profile. It closes with the report once all of it is gone. */
@Component({
  selector: 'qx-clear-data-dialog',
  imports: [IconButtonComponent, IconComponent],
  providers: [ClearDataChoice],
  host: { class: 'qx-dialog', '[class.choosing]': "step() === 'choose'" },
  templateUrl: './clear-data-dialog.html',
  styleUrl: './clear-data-dialog.css',
})
export class ClearDataDialogComponent {
  private readonly dialog = inject<DialogRef<ClearingReport | null>>(DialogRef);
  private readonly account = inject(AccountSessionService);
  private readonly injector = inject(Injector);
  private readonly body = viewChild.required<ElementRef<HTMLElement>>('body');
  /**
   * Not a required query, so it may be read while the field is not drawn.
   */
  private readonly wordField = viewChild<ElementRef<HTMLInputElement>>('word');
  protected readonly choice = inject(ClearDataChoice);

  protected readonly countOf = countOf;
  protected readonly step = signal<'choose' | 'review'>('choose');
  protected readonly word = signal('');
  /**
   * False until the status arrives, and it stays false when the status cannot be read.
   */
  private readonly isSyncing = signal(false);

  /**
   * Names whose data is at stake. The organization is added in brackets only if it has a name, and
   * an empty email falls back to 'your account'.
   */
  protected readonly profile = computed(() => {
    if (!this.account.isAuthenticated()) return 'this guest profile';
    const email = this.account.email() || 'your account';
    const organization = this.account.organization();
    return organization?.inOrganization && organization.organizationName
      ? `${email} (${organization.organizationName})`
      : email;
  });
  /**
   * Needs a selection, no running clearing and the typed word. Spaces around it and letter case do
   * not matter: " delete " passes, "delet" does not.
   */
  protected readonly canClear = computed(
    () =>
      this.choice.selected().length > 0 &&
      !this.choice.clearing() &&
      this.word().trim().toUpperCase() === CONFIRM_WORD,
  );
  /** Other computers still have it, so it would not be gone for good. */
  protected readonly staysElsewhere = computed(() => {
    // Widened to plain strings so that `includes` accepts category ids, which have a type of their
    // own.
    const synced: readonly string[] = SYNC_COLLECTION_IDS;
    return this.isSyncing() && this.choice.selected().some(({ id }) => synced.includes(id));
  });

  constructor() {
    inject(IpcClient)
      .invoke(IPC.sync.status)
      .then(
        (status) => this.isSyncing.set(status?.enabled === true && status.state !== 'off'),
        () => undefined,
      );
  }

  protected review(): void {
    // An empty selection cannot reach the confirmation step.
    if (this.choice.selected().length === 0) return;
    // Failures of an earlier attempt would otherwise still stand beside the new one.
    this.choice.forgetFailures();
    this.show('review', () => this.wordField()?.nativeElement.focus());
  }

  protected back(): void {
    if (this.choice.clearing()) return;
    // The word has to be typed again after the selection may have changed.
    this.word.set('');
    this.show('choose', () => this.body().nativeElement.querySelector('input')?.focus());
  }

  protected cancel(): void {
    // Null tells the opener that the dialog was left without a completed clearing.
    if (!this.choice.clearing()) this.dialog.close(null);
  }

  protected async clear(): Promise<void> {
    // Checked here as well, so a call that does not come from an enabled button clears nothing.
    if (!this.canClear()) return;
    const report = await this.choice.clear();
    // Without a report the dialog stays open, with the failures at hand for another attempt.
    if (report) this.dialog.close(report);
  }

  /** The button that led there has gone, and the focus must not go with it. */
  private show(step: 'choose' | 'review', focus: () => void): void {
    this.step.set(step);
    afterNextRender(
      () => {
        // Scrolls up first, so that focusing afterwards can still bring its field into view.
        this.body().nativeElement.scrollTop = 0;
        focus();
      },
      { injector: this.injector },
    );
  }
}
