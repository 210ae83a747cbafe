import { Component } from '@angular/core';

import { PageStateComponent } from '../../../../../kit/page/page-state';

/** AWAITED: the logic of the form. */
@Component({
  selector: 'qx-logic-area',
  imports: [PageStateComponent],
  template: `<qx-page-state kind="empty" compact title="This cannot be edited here yet" />`,
})
export class LogicAreaComponent {}
