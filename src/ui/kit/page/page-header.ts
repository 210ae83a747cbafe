/*
 * Lays out a title with an optional subtitle on one side and the projected actions on the other,
 * wrapping the actions below when the row gets too narrow. The component holds no logic: the two
 * inputs go straight into the template, and the rest is CSS. Its surroundings adjust it from
 * outside, through the custom properties --qx-title-room and --qx-subtitle or the host classes
 * is-explained and is-line.
 */
import { Component, input } from '@angular/core';

/** Heads a screen: its title, and its actions as content. */
@Component({
  selector: 'qx-page-header',
  // The title is drawn; as an attribute it would also pop up as a tooltip.
  host: { '[attr.title]': 'null' },
  template: `
    <div class="text">
      <h1>{{ title() }}</h1>
      @if (subtitle()) {
        <p>{{ subtitle() }}</p>
      }
    </div>
    <div class="actions"><ng-content /></div>
  `,
  styles: `
    :host {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      justify-content: space-between;
      gap: var(--qx-space-2) var(--qx-space-4);
      min-height: var(--qx-control);
      margin-bottom: var(--qx-space-3);
    }

    /* A screen with many actions may give the title less room beside them. */
    .text {
      display: flex;
      flex: 1 1 var(--qx-title-room, 16rem);
      flex-wrap: wrap;
      align-items: baseline;
      gap: 0 var(--qx-space-3);
      min-width: 0;
    }

    /* Names of things can be pages long. */
    h1 {
      display: -webkit-box;
      overflow: hidden;
      -webkit-box-orient: vertical;
      -webkit-line-clamp: 2;
      font-size: var(--qx-type-heading);
      letter-spacing: -0.02em;
      overflow-wrap: anywhere;
    }

    /* A screen may leave it out where its actions need the room. */
    p {
      display: var(--qx-subtitle, block);
      color: var(--qx-text-muted);
      font-size: var(--qx-type-control);
      text-wrap: balance;
    }

    /* A sentence that is long anyway has a line of its own below title and buttons. */
    :host(.is-explained) .text {
      display: contents;
    }

    :host(.is-explained) h1 {
      flex: 1;
    }

    :host(.is-explained) p {
      flex: 1 0 100%;
      order: 1;
      margin-top: calc(-1 * var(--qx-space-1));
    }

    /* A name beside the title never takes a second line. */
    :host(.is-line) .text {
      flex-wrap: nowrap;
    }

    :host(.is-line) h1 {
      flex: none;
    }

    :host(.is-line) p {
      overflow: hidden;
      text-overflow: ellipsis;
      white-space: nowrap;
    }

    .actions {
      display: flex;
      flex-wrap: wrap;
      align-items: center;
      justify-content: flex-end;
      gap: var(--qx-space-2);
      min-width: 0;
    }

    .actions:empty {
      display: none;
    }
  `,
})
export class PageHeaderComponent {
  /**
   * Cut off after two lines by the styles, and broken anywhere if need be, so a long name without
   * spaces can't push the actions out of the row.
   */
  readonly title = input('');
  /**
   * While it is empty no paragraph is drawn, so it leaves no gap beside the title.
   */
  readonly subtitle = input('');
}
