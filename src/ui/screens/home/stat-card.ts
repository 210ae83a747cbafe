/*
 * Draws one figure with its icon and label, as a link if there is a route and as a plain block
 * otherwise. Both forms render the same `content` template, so a change to the inside of the card
 * is made once. The value passes through `shown`, which feeds the text, the tooltip of the link
 * and the muted style for zero.
 */
import { NgTemplateOutlet } from '@angular/common';
import { Component, computed, input } from '@angular/core';
import { type Params, RouterLink } from '@angular/router';

import { IconComponent } from '../../kit/icon/icon';
import type { IconName } from '../../kit/icon/icons';

/** One figure. With a route it leads to what was counted. */
@Component({
  selector: 'qx-stat-card',
  imports: [IconComponent, NgTemplateOutlet, RouterLink],
  template: `
    <ng-template #content>
      <span class="symbol"><qx-icon [name]="icon()" [size]="15" /></span>
      <span class="text">
        <strong [class.none]="shown() === '0'">{{ shown() }}</strong>
        <span>{{ label() }}</span>
      </span>
    </ng-template>
    @if (route(); as route) {
      <a
        [routerLink]="route"
        [queryParams]="queryParams()"
        [style.--accent]="accent()"
        [title]="label() + ': ' + shown() + ' — show these'"
      >
        <ng-container [ngTemplateOutlet]="content" />
      </a>
    } @else {
      <div [style.--accent]="accent()"><ng-container [ngTemplateOutlet]="content" /></div>
    }
  `,
  styles: `
    :host {
      display: grid;
      min-width: 0;
      container-type: inline-size;
    }

    a,
    div {
      display: flex;
      align-items: center;
      gap: var(--qx-space-2);
      padding: var(--qx-space-2) var(--qx-space-3);
      color: inherit;
      text-decoration: none;
      transition: background-color var(--qx-fast);
    }

    a:hover {
      background: var(--qx-hover);
    }

    a:focus-visible {
      outline-offset: -2px;
    }

    .symbol {
      display: grid;
      flex: none;
      width: 1.75rem;
      height: 1.75rem;
      place-items: center;
      border-radius: var(--qx-radius);
      background: color-mix(in oklch, var(--accent) 16%, transparent);
      color: var(--accent);
    }

    .text {
      display: grid;
      min-width: 0;
    }

    .text > * {
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    strong {
      font-size: var(--qx-type-title);
      font-weight: 600;
      font-variant-numeric: tabular-nums;
      line-height: 1.3;
    }

    .none {
      color: var(--qx-text-muted);
      font-weight: 500;
    }

    .text > span {
      color: var(--qx-text-muted);
      font-size: var(--qx-type-small);
    }

    /* The name matters more than its picture. */
    @container (width < 10rem) {
      .symbol {
        display: none;
      }
    }
  `,
})
export class StatCardComponent {
  readonly label = input('');
  /**
   * A number is formatted here; a string is taken as already formatted.
   */
  readonly value = input<number | string>(0);
  readonly icon = input<IconName>('dot');
  /**
   * Any CSS colour, a `var()` reference included. It becomes the custom property `--accent`, which
   * colours the icon and, at 16%, the square behind it.
   */
  readonly accent = input('var(--qx-primary)');
  /**
   * Null, like an empty string, gives the plain block without a link.
   */
  readonly route = input<string | null>(null);
  /**
   * Used by the link alone, so it has no effect without a route.
   */
  readonly queryParams = input<Params | null>(null);

  /**
   * In an English locale 1234 becomes "1,234", while a string comes back unchanged. The template
   * compares the result with '0', so the number 0 and the string "0" are both muted.
   */
  protected readonly shown = computed(() => this.value().toLocaleString());
}
