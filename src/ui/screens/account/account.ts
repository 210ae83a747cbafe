/*
 * Derives what the account page shows from the session service and keeps no state of its own. Role
 * and restriction both read one filtered organization value, so they fall back together when the
 * user is in none. Clearing data is left wholly to a dialog.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Component, computed, inject } from '@angular/core';
import { RouterLink } from '@angular/router';

import { openDialog } from '../../kit/dialog/open-dialog';
import { IconComponent } from '../../kit/icon/icon';
import { PageHeaderComponent } from '../../kit/page/page-header';
import { UserAvatarComponent } from '../../kit/user-avatar/user-avatar';
import { AccountSessionService } from '../../services/account-session';
import { ClearDataDialogComponent } from './clear-data/clear-data-dialog';
import { AutoSyncCardComponent } from './sync/auto-sync-card';

/**
 * Roles without an entry here are worded as plain membership by the fallback in `role`.
 */
const ROLES: Readonly<Record<string, string>> = {
  OWNER: 'the owner',
  ORG_ADMIN: 'an administrator',
};

const SERVICES = [
  { label: 'Connectors & Extension Packs', icon: 'puzzle', path: '/marketplace' },
  { label: 'Active API Connections', icon: 'globe', path: '/integrations' },
] as const;

/** Whose work is open here, the way in and out, and what happens to that work. */
@Component({
  selector: 'qx-account-page',
  imports: [
    AutoSyncCardComponent,
    IconComponent,
    PageHeaderComponent,
    RouterLink,
    UserAvatarComponent,
  ],
  templateUrl: './account.html',
  styleUrl: './account.css',
})
export default class AccountComponent {
  protected readonly account = inject(AccountSessionService);
  private readonly dialog = inject(Dialog);
  protected readonly services = SERVICES;

  /**
   * A session organization with `inOrganization` unset counts as none, so the values below need
   * only a null check.
   */
  protected readonly organization = computed(() => {
    const organization = this.account.organization();
    return organization?.inOrganization ? organization : null;
  });
  /**
   * With no organization the lookup key is '', which has no entry, so the text becomes 'a member';
   * ORG_ADMIN gives 'an administrator'.
   */
  protected readonly role = computed(() => ROLES[this.organization()?.role ?? ''] ?? 'a member');
  /** An organization in good standing goes without saying. */
  protected readonly restriction = computed(() => {
    // Null both for ACTIVE and for a missing status; another status is passed on unchanged.
    const status = this.organization()?.organizationStatus;
    return status && status !== 'ACTIVE' ? status : null;
  });

  protected async clearData(): Promise<void> {
    const options = { ariaLabel: 'Clear Orvane data', disableClose: false };
    await openDialog(this.dialog, ClearDataDialogComponent, options);
  }
}
