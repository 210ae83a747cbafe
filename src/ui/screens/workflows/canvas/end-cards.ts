import { Component } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';

/** What begins a run. */
@Component({
  selector: 'qx-trigger-card',
  imports: [IconComponent],
  host: { class: 'canvas-card', role: 'group', 'aria-label': 'Trigger', 'data-node-id': 'trigger' },
  template: `
    <span class="port"></span>
    <span class="tile"><qx-icon name="zap" /></span>
    <div>
      <strong>Trigger</strong>
      <p>Runs when a task is created or schedule fires.</p>
    </div>
  `,
  styleUrl: './end-cards.css',
})
export class TriggerCardComponent {}

/** What a run comes to. */
@Component({
  selector: 'qx-complete-card',
  imports: [IconComponent],
  host: {
    class: 'canvas-card',
    role: 'group',
    'aria-label': 'Complete',
    'data-node-id': 'complete',
  },
  template: `
    <span class="port in"></span>
    <span class="tile done"><qx-icon name="check" /></span>
    <div>
      <strong>Complete</strong>
      <p>Build verified · logs &amp; audit persisted · notifications sent</p>
    </div>
  `,
  styleUrl: './end-cards.css',
})
export class CompleteCardComponent {}
