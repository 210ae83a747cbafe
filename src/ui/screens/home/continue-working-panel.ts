/*
 * Lists the items that HomeView has gathered, each as a link to its own route. The order and the
 * number of rows are settled before they arrive here, so the template only draws them.
 */
import { Component, inject } from '@angular/core';
import { RouterLink } from '@angular/router';

import { tickingClock } from '../../kit/small/ticking-clock';
import { timeAgo } from '../../kit/time/moment-text';
import { HomeView } from './home-view';

/** What the user worked on last, of every kind, and the way back to each. */
@Component({
  selector: 'qx-continue-working',
  imports: [RouterLink],
  host: { class: 'qx-card' },
  template: `
    <header>
      <h2>Continue Working</h2>
      <p>Pick up right where you left off</p>
    </header>
    <ul>
      @for (item of view.continueWorking(); track item.id) {
        <li>
          <a [routerLink]="item.route">
            <span class="what">
              <strong [title]="item.title">{{ item.title }}</strong>
              <span class="about"
                ><span class="kind">{{ item.badge }}</span>
                <span [title]="item.detail">{{ item.detail }}</span></span
              >
            </span>
            @if (relativeFrom(item.updatedAt, now()); as when) {
              <span class="when">{{ when }}</span>
            }
          </a>
        </li>
      }
    </ul>
  `,
  styleUrls: ['./section.css', './rows.css'],
})
export class ContinueWorkingComponent {
  protected readonly view = inject(HomeView);
  /**
   * The template passes this clock to relativeFrom, so the ages are worked out again whenever it
   * moves on, without the items having to change.
   */
  protected readonly now = tickingClock();
  /**
   * Templates reach only members of the class, so the imported function is held here.
   */
  protected readonly relativeFrom = timeAgo;
}
