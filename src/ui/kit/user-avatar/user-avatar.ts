/*
 * Draws the round avatar of the current user from the signals of the account session, so it
 * follows signing in and out. The size input feeds a CSS variable that scales the circle and its
 * initials; the guest icon gets its own number, 13 for the default 1.25. The host is hidden from
 * screen readers, so the surroundings must name the user.
 */
import { Component, inject, input } from '@angular/core';

import { AccountSessionService } from '../../services/account-session';
import { IconComponent } from '../icon/icon';

/** Who uses Orvane: the picture of the account, else its initials, else a figure for the guest. */
@Component({
  selector: 'qx-user-avatar',
  imports: [IconComponent],
  host: { 'aria-hidden': 'true', '[style.--size.rem]': 'size()' },
  template: `
    @if (account.avatarUrl(); as picture) {
      <img alt="" [src]="picture" />
    } @else if (account.isAuthenticated()) {
      {{ account.initials() }}
    } @else {
      <qx-icon name="user" [size]="size() * 10.4" />
    }
  `,
  styles: `
    :host {
      display: grid;
      flex: none;
      width: var(--size);
      height: var(--size);
      place-items: center;
      overflow: hidden;
      border-radius: 50%;
      background: var(--qx-surface-3);
      color: var(--qx-text-muted);
      font-size: calc(var(--size) * 0.42);
      font-weight: 600;
      line-height: 1;
    }

    img {
      width: 100%;
      height: 100%;
      object-fit: cover;
    }
  `,
})
export class UserAvatarComponent {
  /**
   * Protected, not private, because the template reads it.
   */
  protected readonly account = inject(AccountSessionService);

  /** In rem. */
  readonly size = input(1.25);
}
