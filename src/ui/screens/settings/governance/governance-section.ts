/*
 * Lays out the governance page: the policy editor with its save button, a trial of the policy, the
 * recent decisions and the audit trail. It has no logic of its own. The injected Governance holds
 * the state of the page: unsaved changes highlight the button, a running action changes its label,
 * and an error appears below the decisions. The child components get no inputs here.
 */
import { Component, inject } from '@angular/core';

import { FieldErrorComponent } from '../../../kit/small/field-error';
import { AuditTrailComponent } from './audit-trail';
import { Governance } from './governance';
import { PolicyEditorComponent } from './policy-editor';
import { PolicyTrialComponent } from './policy-trial';
import { RecentDecisionsComponent } from './recent-decisions';

/** What agents and workflows may do, and what was decided. */
@Component({
  selector: 'qx-governance-section',
  imports: [
    AuditTrailComponent,
    FieldErrorComponent,
    PolicyEditorComponent,
    PolicyTrialComponent,
    RecentDecisionsComponent,
  ],
  template: `
    <section class="group">
      <header class="head">
        <div>
          <h2>Execution governance</h2>
          <p>
            Control model access, outbound hosts, destructive workflow steps, cost ceilings, and
            production promotion in the privileged process.
          </p>
        </div>
        <button
          type="button"
          class="qx-button"
          [class.qx-button-primary]="governance.hasChanges()"
          [attr.aria-disabled]="governance.busy()"
          (click)="governance.save()"
        >
          {{ governance.busy() ? 'Working...' : 'Save Policy' }}
        </button>
      </header>
      <qx-policy-editor />
    </section>
    <qx-policy-trial />
    <div>
      <qx-recent-decisions />
      <qx-field-error [message]="governance.error()" />
    </div>
    <qx-audit-trail />
  `,
  styleUrl: '../settings-tab.css',
  styles: `
    .head > div {
      flex: 1 1 16rem;
    }

    .head > button {
      min-width: 6.5rem;
    }
  `,
})
export class GovernanceSectionComponent {
  /**
   * Protected and not private, because the template reads it. The button uses aria-disabled, which
   * keeps it focusable but lets clicks through, so save() can also be called while busy() is true.
   */
  protected readonly governance = inject(Governance);
}
