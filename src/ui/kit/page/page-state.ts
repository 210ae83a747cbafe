/*
 * Draws a centred or compact notice from its inputs: a picture or symbol, a title, a message and
 * at most one action of its own. The kind decides the symbol, its tone and the role announced to
 * assistive technology, while the other inputs refine that. Everything derived is a computed
 * signal that the template reads, so a change of kind redraws the same element. The action is a
 * router link when it has a route, and otherwise a button that emits to the parent.
 */
import { Component, booleanAttribute, computed, inject, input, output } from '@angular/core';
import { Router, RouterLink } from '@angular/router';

import { IconComponent } from '../icon/icon';
import type { IconName } from '../icon/icons';
import { LoaderComponent } from '../small/loader';
import { EmptyIllustrationComponent } from './empty-illustration';

export type PageStateKind = 'loading' | 'error' | 'empty' | 'partial' | 'success';

/**
 * Gives the default symbol and tone of each kind. An icon passed in replaces the symbol but keeps
 * the tone, and a loading state draws the loader instead. The Record type makes the compiler
 * demand an entry for every kind that is added.
 */
const looks: Record<PageStateKind, { readonly icon: IconName; readonly tone: string }> = {
  loading: { icon: 'loader', tone: '' },
  error: { icon: 'alert', tone: 'qx-tone-danger' },
  empty: { icon: 'layers', tone: '' },
  partial: { icon: 'warning', tone: 'qx-tone-warning' },
  success: { icon: 'check-circle', tone: 'qx-tone-success' },
};

/** Says what a page or panel can't show yet, with one action. Its content is a button for another. */
@Component({
  selector: 'qx-page-state',
  imports: [EmptyIllustrationComponent, IconComponent, LoaderComponent, RouterLink],
  host: {
    '[class.compact]': 'compact()',
    '[class.waiting]': "kind() === 'loading'",
    '[attr.role]': 'role()',
    '[attr.title]': 'null',
  },
  template: `
    @if (illustrated()) {
      <qx-empty-illustration />
    } @else {
      <span class="qx-symbol" [class]="look().tone">
        @if (kind() === 'loading') {
          <qx-loader [size]="compact() ? 16 : 28" decorative />
        } @else {
          <qx-icon [name]="icon() || look().icon" [size]="compact() ? 16 : 28" />
        }
      </span>
    }
    <div class="text">
      <strong>{{ title() }}</strong>
      @if (message()) {
        <p>{{ message() }}</p>
      }
    </div>
    <ng-content />
    @if (actionLabel()) {
      @if (link(); as link) {
        <a class="qx-button" [routerLink]="link">
          @if (actionIcon()) {
            <qx-icon [name]="actionIcon()" [size]="14" />
          }
          {{ actionLabel() }}
        </a>
      } @else {
        <button
          type="button"
          class="qx-button"
          [attr.aria-disabled]="actionDisabled()"
          (click)="actionDisabled() || action.emit()"
        >
          @if (actionIcon()) {
            <qx-icon [name]="actionIcon()" [size]="14" />
          }
          {{ (actionDisabled() && actionBusyLabel()) || actionLabel() }}
        </button>
      }
    }
  `,
  styles: `
    :host {
      display: flex;
      flex-direction: column;
      align-items: center;
      justify-content: center;
      gap: var(--qx-space-4);
      padding: var(--qx-space-12) var(--qx-space-4);
      text-align: center;
    }

    /* What loads in a moment shows no sign of it. */
    :host(.waiting) {
      animation: qx-waiting var(--qx-normal) 200ms backwards;
    }

    @keyframes qx-waiting {
      from {
        opacity: 0;
      }
    }

    .qx-symbol {
      width: 3.5rem;
      height: 3.5rem;
      border-radius: 16px;
    }

    .text {
      max-width: 30rem;
      min-width: 0;
    }

    strong {
      font-weight: 600;
    }

    p {
      margin-top: var(--qx-space-1);
      color: var(--qx-text-muted);
      font-size: var(--qx-type-control);
      overflow-wrap: anywhere;
      text-wrap: pretty;
    }

    .qx-symbol:has(qx-loader) {
      background: none;
    }

    :host(.compact) {
      flex-flow: row wrap;
      align-content: center;
      gap: var(--qx-space-3);
      padding: var(--qx-space-3);
      text-align: start;
    }

    :host(.compact) .qx-symbol {
      width: 2rem;
      height: 2rem;
      border-radius: var(--qx-radius);
    }

    :host(.compact) .text {
      flex: 1 1 8rem;
      max-width: none;
      font-size: var(--qx-type-control);
    }

    :host(.compact) p {
      margin: 0;
      max-width: 30rem;
      font-size: var(--qx-type-small);
    }
  `,
})
export class PageStateComponent {
  /**
   * Needed to turn actionLink into a URL tree.
   */
  private readonly router = inject(Router);

  readonly kind = input.required<PageStateKind>();
  /**
   * Besides replacing the default symbol, it turns off the illustration of an empty state.
   */
  readonly icon = input<IconName>();
  readonly title = input('');
  readonly message = input('');
  /**
   * Without a label there is no action at all, even if actionLink is set.
   */
  readonly actionLabel = input('');
  readonly actionIcon = input<IconName>();
  /** Shown in place of the label while the action is disabled. */
  readonly actionBusyLabel = input('');
  /**
   * Applies to the button, not to a link. It sets aria-disabled rather than disabled, so the
   * button can keep the focus while the action runs, and the click handler has to hold back the
   * event itself.
   */
  readonly actionDisabled = input(false, { transform: booleanAttribute });
  /** A route, which may carry a query. It makes the action a link. */
  readonly actionLink = input('');
  /** The small form inside panels and cards. */
  readonly compact = input(false, { transform: booleanAttribute });
  /**
   * Emitted by the button alone. With actionLink set, the router navigates and nothing is emitted.
   */
  readonly action = output();

  protected readonly look = computed(() => looks[this.kind()]);
  /**
   * The large drawing is for an empty state in full size without an icon of its own. With
   * icon="search", or in the compact form, the small symbol takes its place.
   */
  protected readonly illustrated = computed(
    () => this.kind() === 'empty' && !this.icon() && !this.compact(),
  );
  /**
   * RouterLink would take a plain string as a path and escape its question mark, so
   * '/integrations?kind=database' is parsed into a tree that keeps the query. An empty string
   * stays falsy and leads the template to the button.
   */
  protected readonly link = computed(
    () => this.actionLink() && this.router.parseUrl(this.actionLink()),
  );
  /**
   * Screen readers announce an alert at once and a status when they are idle. For the other kinds
   * null removes the attribute, so they are read as ordinary content.
   */
  protected readonly role = computed(() => {
    if (this.kind() === 'loading') return 'status';
    return this.kind() === 'error' ? 'alert' : null;
  });
}
