import { Component, inject, input, signal } from '@angular/core';
import { Router } from '@angular/router';

import { failureText } from '../../services/failure-text';
import { ToastService } from '../../services/toast';
import { IconComponent } from '../icon/icon';

interface CopiedRecord {
  readonly id: string;
  readonly name: string;
}

/** Says in an editor that the publisher allows no changes, and offers a copy that allows them. */
@Component({
  selector: 'qx-locked-notice',
  imports: [IconComponent],
  host: { class: 'qx-note qx-tone-warning', role: 'status' },
  template: `
    <qx-icon name="lock" [size]="16" />
    <p>Installed from the Marketplace — editing disabled by the publisher. {{ rest() }}</p>
    <button
      type="button"
      class="qx-button qx-button-small"
      [attr.aria-disabled]="copying()"
      (click)="openCopy()"
    >
      <qx-icon
        [name]="copying() ? 'spinner' : 'copy'"
        [size]="14"
        [class.qx-spin]="copying()"
      />Duplicate to edit a copy
    </button>
  `,
  styles: `
    :host {
      flex: none;
      flex-wrap: wrap;
      align-items: center;
    }

    p {
      flex: 1 1 20rem;
    }
  `,
})
export class LockedNoticeComponent {
  private readonly toasts = inject(ToastService);
  private readonly router = inject(Router);

  /** What is edited: "workflow". */
  readonly noun = input.required<string>();
  /** The editor of a record is at this address, its id and "edit". */
  readonly listAddress = input.required<string>();
  readonly copy = input.required<() => Promise<CopiedRecord>>();
  /** What the user can do with it all the same. */
  readonly rest = input('');

  protected readonly copying = signal(false);

  protected async openCopy(): Promise<void> {
    await this.toasts.once(
      this.copying,
      (error) =>
        this.toasts.error(
          `Failed to duplicate this ${this.noun()}`,
          failureText(error, 'Try again.'),
        ),
      async () => {
        const { id, name } = await this.copy()();
        this.toasts.success(`Duplicated as "${name}". You can edit this copy freely.`);
        await this.router.navigate([this.listAddress(), id, 'edit']);
      },
    );
  }
}
