/*
 * Shows the first agent request that no other place has claimed, as a card or, when minimised, as
 * a button with the number waiting. AgentRequestService holds the requests; the signals here
 * derive from its list, so when the first one leaves, the next takes its place without any step
 * here. Folding is the only state the dock keeps itself.
 */
import { Component, computed, inject, signal } from '@angular/core';

import { AgentRequestCardComponent } from '../../kit/activity/requests/agent-request-card';
import { IconComponent } from '../../kit/icon/icon';
import { IconButtonComponent } from '../../kit/icon/icon-button';
import { AgentRequestService } from '../../services/agent-requests';

/** What agents ask while the user is elsewhere, one request at a time and below every screen. */
@Component({
  selector: 'qx-agent-request-dock',
  imports: [AgentRequestCardComponent, IconButtonComponent, IconComponent],
  template: `
    <p class="qx-visually-hidden" role="status">{{ current() ? heading() : '' }}</p>
    @if (current(); as request) {
      @if (minimised()) {
        <button
          type="button"
          class="folded"
          [attr.aria-label]="'Open ' + waiting() + ' agent request(s)'"
          (click)="minimised.set(false)"
        >
          <qx-icon name="robot" [size]="16" />
          {{ waiting() === 1 ? 'An agent needs you' : waiting() + ' agent requests' }}
          <qx-icon name="chevron-up" [size]="14" />
        </button>
      } @else {
        <section aria-labelledby="qx-agent-request-dock" animate.enter="enter">
          <qx-agent-request-card showContext [request]="request" />
          <header>
            <h2 id="qx-agent-request-dock" class="qx-visually-hidden">{{ heading() }}</h2>
            @if (waiting() > 1) {
              <span aria-hidden="true">1 of {{ waiting() }}</span>
            }
            <button
              qxIconButton="minus"
              label="Minimise"
              small
              (click)="minimised.set(true)"
            ></button>
          </header>
        </section>
      }
    }
  `,
  styleUrl: './agent-request-dock.css',
})
export class AgentRequestDockComponent {
  private readonly requests = inject(AgentRequestService);

  /**
   * Belongs to the dock and not to a request: it stays set when the current request changes, so
   * the next one appears folded too.
   */
  protected readonly minimised = signal(false);
  /**
   * Undefined when nothing waits, and then the template shows neither card nor button.
   */
  protected readonly current = computed(() => this.requests.unclaimed()[0]);
  protected readonly waiting = computed(() => this.requests.unclaimed().length);
  /**
   * Three waiting requests give "1 of 3 agent requests". With none it would read "1 of 0", so the
   * status line asks for current() first.
   */
  protected readonly heading = computed(() =>
    this.waiting() === 1 ? 'An agent needs you' : `1 of ${this.waiting()} agent requests`,
  );

  constructor() {
    this.requests.start();
  }
}
