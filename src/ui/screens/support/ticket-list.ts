/*
 * Draws the given tickets as a list of buttons and emits the one that is clicked. Only one button
 * can be reached with Tab; the list passes its keydown events to the shared focus helper, and
 * whichever button receives focus becomes the new Tab stop. What a row says about status, category
 * and rating comes from the shared ticket labels and rules, so nothing is loaded or changed here.
 */
import { Component, input, linkedSignal, output } from '@angular/core';

import {
  type SupportTicket,
  TICKET_CATEGORY_LABELS,
  TICKET_STATUS_LABELS,
  ticketReference,
} from '#shared/records/support-ticket';

import { IconComponent } from '../../kit/icon/icon';
import { moveFocus } from '../../kit/menu/arrow-keys';
import { needsRating, statusTone } from './ticket-words';

/** One page of tickets. The arrow keys walk, Enter opens. */
@Component({
  selector: 'qx-ticket-list',
  imports: [IconComponent],
  template: `
    <ul aria-label="Your tickets" (keydown)="walk($event)">
      @for (ticket of tickets(); track ticket.id; let index = $index) {
        <li>
          <button
            type="button"
            [tabindex]="index === stop() ? 0 : -1"
            (focus)="stop.set(index)"
            (click)="chosen.emit(ticket)"
          >
            <span class="about">
              <span class="facts">
                <code>{{ referenceOf(ticket.id) }}</code>
                <span class="qx-badge" [class]="toneOf(ticket.status)">{{
                  statuses[ticket.status] ?? ticket.status
                }}</span>
                {{ categories[ticket.category] ?? ticket.category }}
              </span>
              <strong>{{ ticket.title }}</strong>
            </span>
            @if (ticket.score) {
              <span
                class="score"
                role="img"
                [attr.aria-label]="'You rated this ' + ticket.score + ' out of 5'"
              >
                <qx-icon name="star" [size]="13" />{{ ticket.score }}/5
              </span>
            } @else if (wantsRating(ticket)) {
              <span class="qx-badge"><qx-icon name="star" [size]="12" />Rate</span>
            }
            <qx-icon name="chevron-right" [size]="14" />
          </button>
        </li>
      }
    </ul>
  `,
  styles: `
    ul {
      overflow: hidden;
      border: 1px solid var(--qx-border);
      border-radius: var(--qx-radius-large);
      background: var(--qx-surface);
    }

    li + li {
      border-top: 1px solid var(--qx-border);
    }

    button {
      display: flex;
      gap: var(--qx-space-3);
      align-items: center;
      width: 100%;
      padding: var(--qx-space-2) var(--qx-space-4);
      border: 0;
      background: none;
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
      text-align: start;
      cursor: pointer;
    }

    button:hover {
      background: var(--qx-hover);
    }

    button:focus-visible {
      border-radius: var(--qx-radius);
      outline-offset: -2px;
    }

    .about {
      display: grid;
      flex: 1;
      gap: 2px;
      min-width: 0;
    }

    .facts,
    .score {
      display: flex;
      gap: var(--qx-space-2);
      align-items: center;
      white-space: nowrap;
    }

    .score {
      gap: var(--qx-space-1);
    }

    .score qx-icon {
      color: var(--qx-data-warning);
      --qx-icon-fill: currentcolor;
    }

    strong {
      overflow: hidden;
      color: var(--qx-text);
      font-size: var(--qx-type-body);
      font-weight: 500;
      text-overflow: ellipsis;
      white-space: nowrap;
    }
  `,
})
export class TicketListComponent {
  /**
   * A new array moves the Tab stop back to the first ticket, even if it holds the same tickets.
   */
  readonly tickets = input.required<readonly SupportTicket[]>();
  /**
   * Emitted on click. The rows are real buttons, so Enter and Space arrive here as clicks too.
   */
  readonly chosen = output<SupportTicket>();

  /**
   * The template can only reach members of the class, so the imported functions and label tables
   * are handed through as fields.
   */
  protected readonly referenceOf = ticketReference;
  protected readonly toneOf = statusTone;
  /**
   * Asked only when a ticket has no score to show, so a row has either the stars or the invitation
   * to rate, not both.
   */
  protected readonly wantsRating = needsRating;
  /**
   * Receives the keydown events that bubble up to the list. It need not know about the Tab stop:
   * moving the focus fires the button's focus handler, which sets it.
   */
  protected readonly walk = moveFocus;
  /**
   * A status without a label here is shown as its raw value by the template; the categories below
   * work the same way.
   */
  protected readonly statuses = TICKET_STATUS_LABELS;
  protected readonly categories = TICKET_CATEGORY_LABELS;
  /** Where Tab enters the list. */
  protected readonly stop = linkedSignal({ source: this.tickets, computation: () => 0 });
}
