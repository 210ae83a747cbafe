import { Component, computed, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute } from '@angular/router';

import {
  PRIMARY_NAV_ITEMS,
  SECONDARY_NAV_ITEMS,
  isNavItemActive,
} from '../kit/navigation/navigation-catalog';
import { PageHeaderComponent } from '../kit/page/page-header';
import { PageStateComponent } from '../kit/page/page-state';
import { CurrentRoute } from '../shell/current-route';

/** Holds the place of a screen that is still to be built. A search for its name lists them all. */
@Component({
  selector: 'qx-coming-screen',
  imports: [PageHeaderComponent, PageStateComponent],
  template: `
    <qx-page-header [title]="title() ?? ''" />
    <qx-page-state
      kind="empty"
      [icon]="icon()"
      title="Coming soon"
      message="This screen comes with a later version of Orvane."
    />
  `,
  styles: `
    /* Where a screen fills the content area it brings its own margins. */
    :host-context(.filled) {
      padding: var(--qx-space-6);
    }

    qx-page-state {
      margin-top: 14vh;
    }
  `,
})
export class ComingScreenComponent {
  private readonly route = inject(CurrentRoute);
  protected readonly title = toSignal(inject(ActivatedRoute).title);
  protected readonly icon = computed(
    () =>
      [...PRIMARY_NAV_ITEMS, ...SECONDARY_NAV_ITEMS].find(({ path }) =>
        isNavItemActive(path, this.route.url()),
      )?.icon,
  );
}
