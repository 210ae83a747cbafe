/*
 * Renders one row of the inbox: icon, linked title, note, text, projected buttons and an optional
 * menu. The host takes the keyboard focus, while the link inside does the navigation, so Enter on
 * the row and a click on the title take the same path. Menu picks are passed on to the parent by
 * id and not handled here.
 */
import { Component, ElementRef, inject, input, output, viewChild } from '@angular/core';
import { type Params, RouterLink } from '@angular/router';

import { IconComponent } from '../../kit/icon/icon';
import type { IconName } from '../../kit/icon/icons';
import { ActionMenuComponent } from '../../kit/menu/action-menu';
import type { ActionMenuItem } from '../../kit/menu/menu-entries';

/** Something that needs the user. Enter or a click opens it; what is likely done with it stands in it. */
@Component({
  selector: 'qx-inbox-entry',
  imports: [ActionMenuComponent, IconComponent, RouterLink],
  host: {
    role: 'group',
    tabindex: '-1',
    '[attr.aria-label]': 'title()',
    '(keydown.enter)': 'onEnter($event)',
  },
  template: `
    <qx-icon [name]="icon()" [class]="tone()" [size]="16" />
    <div class="texts">
      <a
        #target
        class="title"
        tabindex="-1"
        [routerLink]="link()"
        [queryParams]="queryParams()"
        [state]="{ fromInbox: true }"
        >{{ title() }}</a
      >
      <small>{{ note() }}</small>
      <span class="text" [title]="text()">{{ text() }}</span>
    </div>
    <div class="actions">
      <ng-content />
      @if (menu().length > 0) {
        <qx-action-menu [items]="menu()" (select)="picked.emit($event)" />
      }
    </div>
  `,
  styleUrl: './inbox-entry.css',
})
export class InboxEntryComponent {
  readonly icon = input.required<IconName>();
  readonly tone = input<'warning' | 'danger' | 'primary'>('warning');
  /**
   * Serves as the text of the link and as the accessible name of the row.
   */
  readonly title = input.required<string>();
  readonly text = input.required<string>();
  readonly note = input('');
  readonly link = input.required<readonly string[]>();
  readonly queryParams = input<Params>();
  /**
   * An empty list leaves out the menu button altogether.
   */
  readonly menu = input<readonly ActionMenuItem[]>([]);
  /** The id of an entry of the menu. */
  readonly picked = output<string>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly target = viewChild.required<ElementRef<HTMLElement>>('target');

  /**
   * Works because the host has `tabindex` -1: code can focus it, but the Tab key doesn't stop
   * there.
   */
  focus(): void {
    this.element.focus();
  }

  /**
   * Key events bubble up from the buttons inside, so only Enter on the row itself counts;
   * otherwise using a button would open the entry too. Clicking the link keeps its query
   * parameters and the `fromInbox` state.
   */
  protected onEnter(event: Event): void {
    if (event.target === event.currentTarget) this.target().nativeElement.click();
  }
}
