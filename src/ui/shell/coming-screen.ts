/*
 * Shows the title of the active route above a fixed notice that the screen is not available.
 */
import { Component, inject } from '@angular/core';
import { toSignal } from '@angular/core/rxjs-interop';
import { ActivatedRoute } from '@angular/router';

import { PageHeaderComponent } from '../kit/page/page-header';
import { PageStateComponent } from '../kit/page/page-state';

/** Holds the place of a screen that is still to be built. */
@Component({
  selector: 'qx-coming-screen',
  imports: [PageHeaderComponent, PageStateComponent],
  template: `
    <qx-page-header [title]="title() ?? ''" />
    <qx-page-state
      kind="empty"
      title="Not here yet"
      message="This screen is not part of this version of Orvane."
    />
  `,
  styles: `
    /* Where a screen fills the content area it brings its own margins. */
    :host-context(.filled) {
      padding: var(--qx-space-6);
    }
  `,
})
export class ComingScreenComponent {
  /**
   * Follows the route's title as it changes. It is undefined when the route has none, and the
   * template then passes an empty string to the header.
   */
  protected readonly title = toSignal(inject(ActivatedRoute).title);
}
