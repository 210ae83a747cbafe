/*
 * Lists what uses a connector and takes the user to the one that is clicked. The opener passes all
 * data in, and the dialog loads nothing itself. One flag decides between two readings: a plain
 * list of usages, or the explanation why a deletion was refused. Choosing an entry closes the
 * dialog and then navigates to the route of that usage.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, inject } from '@angular/core';
import { Router } from '@angular/router';

import type { ConnectorUsage } from '#shared/connectors/connector-references';

import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import type { IconName } from '../../../kit/icon/icons';

/**
 * The contract between the dialog and whoever opens it. The kindLabel appears only in the text for
 * a blocked deletion, where "connector" stands in if it is left out.
 */
export interface UsagesDialogData {
  readonly connectorName: string;
  /** "connector" or "database connection". */
  readonly kindLabel?: string;
  /**
   * May be empty, and then a hint takes the place of the rows. Rows are tracked by route and id
   * joined together, so that pair has to differ between entries: the same id under two routes
   * gives two rows.
   */
  readonly usages: readonly ConnectorUsage[];
  /** The user wanted to delete it. */
  readonly blockedDelete?: boolean;
}

/**
 * The Record type demands an entry for each kind of usage, so a kind added to ConnectorUsage does
 * not compile until it has a label and an icon here.
 */
const KINDS: Readonly<
  Record<ConnectorUsage['kind'], { readonly label: string; readonly icon: IconName }>
> = {
  workflow: { label: 'Workflow', icon: 'workflow' },
  dashboard: { label: 'Dashboard', icon: 'dashboard' },
  app: { label: 'App', icon: 'apps' },
  form: { label: 'Form', icon: 'checklist' },
};

/** What uses a connector. Each leads to where it is changed. */
@Component({
  selector: 'qx-usages-dialog',
  imports: [IconButtonComponent, IconComponent],
  host: { class: 'qx-dialog qx-dialog-small' },
  template: `
    <header class="qx-dialog-header">
      <div>
        <h2>{{ data.blockedDelete ? 'Still in use' : 'Used by' }}</h2>
        <p>
          @if (data.blockedDelete) {
            The {{ data.kindLabel ?? 'connector' }} “{{ data.connectorName }}” cannot be deleted
            while these use it. Point them at another one first.
          } @else {
            {{ data.connectorName }}
          }
        </p>
      </div>
      <button qxIconButton="x" label="Close" (click)="dialog.close()"></button>
    </header>
    <div class="qx-dialog-body">
      @for (usage of data.usages; track usage.route + usage.id) {
        <button type="button" class="qx-popover-item" (click)="open(usage)">
          <qx-icon [name]="kinds[usage.kind].icon" [size]="16" />
          <span
            ><strong>{{ usage.name }}</strong
            ><small>{{ kinds[usage.kind].label }}</small></span
          >
          <qx-icon name="chevron-right" [size]="14" />
        </button>
      } @empty {
        <p class="qx-hint">
          Nothing uses it yet. Workflow steps, dashboards and apps can choose it by its name.
        </p>
      }
    </div>
  `,
  styles: `
    button.qx-popover-item {
      width: 100%;
      min-height: 2.75rem;
    }

    span {
      display: grid;
      flex: 1;
      min-width: 0;
      overflow-wrap: anywhere;
    }

    small {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }
  `,
})
export class UsagesDialogComponent {
  /**
   * A plain value and not a signal: the list shows what was passed at opening and does not follow
   * later changes.
   */
  protected readonly data = inject<UsagesDialogData>(DIALOG_DATA);
  protected readonly dialog = inject(DialogRef);
  private readonly router = inject(Router);
  protected readonly kinds = KINDS;

  protected open({ route }: ConnectorUsage): void {
    // Closed first, so that the dialog does not stand over the page it leads to.
    this.dialog.close();
    // The route is taken as a whole address from the root, not relative to the current page.
    // Nothing waits for the navigation to finish.
    void this.router.navigateByUrl(route);
  }
}
