/*
 * Warns that the saved agent can't be used and offers to go on without a fixed one. It changes
 * nothing itself; the parent listens to `useAuto` and decides.
 */
import { Component, output } from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';

/** Tells that the agent which a project names is gone, or can't build. */
@Component({
  selector: 'qx-missing-agent',
  imports: [IconComponent],
  host: { class: 'qx-note qx-tone-warning' },
  template: `
    <qx-icon name="warning" [size]="16" />
    <p>The agent saved with this project can't build now. Choose another one here.</p>
    <button type="button" class="qx-button qx-button-small" (click)="useAuto.emit()">
      Use Auto
    </button>
  `,
  styles: `
    :host {
      align-items: center;
    }

    p {
      flex: 1;
    }
  `,
})
export class MissingAgentComponent {
  /**
   * Carries no value, as the press is all there is to tell.
   */
  readonly useAuto = output();
}
