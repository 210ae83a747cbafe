import { Component } from '@angular/core';

import { PageStateComponent } from '../../../../../kit/page/page-state';

/** AWAITED: the layout of the form. */
@Component({
  selector: 'qx-layout-area',
  imports: [PageStateComponent],
  template: `<qx-page-state kind="empty" compact title="This cannot be edited here yet" />`,
})
export class LayoutAreaComponent {}
