/*
 * Draws the review held by ComponentReview as a list of cards, and sends the user's choices back
 * to it. Cards are tracked by step id, so applying an upgrade changes the entry in place: its
 * badge turns to "current" and its button goes. A null review is read as an empty list, which
 * shows the heading with the sentence that no reusable workflow is called. Closing sets the review
 * to null, so the result is gone and must be asked for again.
 */
import { Component, inject } from '@angular/core';

import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { PanelHeadingComponent } from '../panel-heading';
import { ComponentReview } from './component-review';

/**
 * The badge looks its class up by the status of the entry, so the keys must match the status
 * values exactly: "breaking" gives qx-tone-danger, as "missing" does. A status without a key here
 * would leave the badge without a tone.
 */
const TONES = {
  missing: 'qx-tone-danger',
  breaking: 'qx-tone-danger',
  compatible: 'qx-tone-info',
  current: 'qx-tone-success',
} as const;

/** One card for each step that calls another workflow. */
@Component({
  selector: 'qx-component-review-panel',
  imports: [IconButtonComponent, PanelHeadingComponent],
  host: { class: 'qx-card' },
  template: `
    @let items = review.componentUpgrades() ?? [];
    <qx-panel-heading
      title="Reusable component review"
      [text]="
        items.length > 0
          ? 'Pins remain stable until you explicitly apply a compatible upgrade.'
          : 'This workflow does not call reusable workflow components.'
      "
    >
      <button
        qxIconButton="x"
        label="Close the review"
        small
        (click)="review.componentUpgrades.set(null)"
      ></button>
    </qx-panel-heading>
    @if (items.length > 0) {
      <ul>
        @for (item of items; track item.stepId) {
          <li>
            <div class="about">
              <strong>{{ item.stepName }}</strong>
              <span
                >{{ item.workflowName }} · v{{ item.pinnedVersion || 'unknown' }} → v{{
                  item.latestVersion || 'unavailable'
                }}</span
              >
              @for (line of item.blockers; track $index) {
                <p class="blocker">{{ line }}</p>
              }
              @for (line of item.changes; track $index) {
                <p>{{ line }}</p>
              }
              @if (item.blockers.length + item.changes.length === 0) {
                <p>Nothing changes for this step.</p>
              }
            </div>
            <span class="qx-badge" [class]="tones[item.status]">{{ item.status }}</span>
            @if (item.status === 'compatible') {
              <button
                type="button"
                class="qx-button qx-button-small"
                (click)="review.applyComponentUpgrade(item)"
              >
                Use v{{ item.latestVersion }}
              </button>
            }
          </li>
        }
      </ul>
    }
  `,
  styles: `
    :host {
      flex: none;
      max-height: 40%;
      margin-bottom: var(--qx-space-3);
      overflow: auto;
    }

    ul {
      display: grid;
      grid-template-columns: repeat(auto-fill, minmax(min(24rem, 100%), 1fr));
      gap: var(--qx-space-2);
      margin-top: var(--qx-space-3);
    }

    li {
      display: flex;
      align-items: start;
      gap: var(--qx-space-2);
      padding: var(--qx-space-3);
      border-radius: var(--qx-radius);
      background: var(--qx-surface-2);
      font-size: var(--qx-type-control);
    }

    .about {
      flex: 1;
      min-width: 0;
      overflow-wrap: anywhere;
    }

    strong {
      display: block;
      font-weight: 500;
    }

    span,
    p {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    .blocker {
      color: var(--qx-danger);
    }

    .qx-badge {
      color: var(--tone);
      text-transform: capitalize;
    }
  `,
})
export class ComponentReviewPanelComponent {
  /**
   * Not provided by this component, so an injector above must provide it. The panel has to share
   * one instance with whatever starts the review, or it would never see the result.
   */
  protected readonly review = inject(ComponentReview);
  /**
   * Templates reach only members of the class, hence this handle on the constant.
   */
  protected readonly tones = TONES;
}
