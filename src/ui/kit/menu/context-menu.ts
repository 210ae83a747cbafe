import {
  Component,
  Injector,
  afterNextRender,
  inject,
  input,
  output,
  viewChild,
} from '@angular/core';

import { FloatingPanelDirective } from './floating-panel';
import { type ActionMenuItem, MenuEntriesComponent } from './menu-entries';
import { type Box, type PanelPlace, positionsAround } from './panel-place';

/** A point of the window, in pixels. */
export interface MenuPoint {
  readonly x: number;
  readonly y: number;
}

/** The menu that a right click opens, or the menu key. Its screen says where. */
@Component({
  selector: 'qx-context-menu',
  imports: [FloatingPanelDirective, MenuEntriesComponent],
  template: `
    <ng-template [qxFloatingPanel]="owner()" [place]="place" onResize="follow">
      <qx-menu-entries [items]="items()" [label]="label()" (pick)="pick($event)" />
    </ng-template>
  `,
})
export class ContextMenuComponent {
  /** What the menu belongs to. It has the focus again afterwards. */
  readonly owner = input.required<HTMLElement>();
  readonly items = input.required<readonly ActionMenuItem[]>();
  readonly label = input('Actions');
  readonly select = output<string>();

  private readonly injector = inject(Injector);
  private readonly panel = viewChild.required(FloatingPanelDirective);
  private at: MenuPoint | HTMLElement = { x: 0, y: 0 };
  private box: Box = { left: 0, top: 0, right: 0, bottom: 0 };

  /**
   * Opens once the entries are those of what was just chosen, and goes to the first: at a point, or
   * beside the button that was pressed.
   */
  openAt(at: MenuPoint | HTMLElement): void {
    this.panel().close();
    this.at = at;
    const open = () => {
      this.panel().open();
      this.panel().element?.querySelector<HTMLElement>('button:not(:disabled)')?.focus();
    };
    afterNextRender(open, { injector: this.injector });
  }

  protected readonly place = (owner: DOMRect): PanelPlace => {
    const { at } = this;
    if (!(at instanceof HTMLElement)) {
      this.box = { left: at.x, top: at.y, right: at.x, bottom: at.y };
    } else if (at.isConnected) {
      // A list that loads again may have drawn the button anew: the menu stays where it was.
      this.box = at.getBoundingClientRect();
    }
    return { positions: positionsAround(this.box, owner) };
  };

  protected pick(item: ActionMenuItem): void {
    this.panel().close();
    this.panel().focusTrigger();
    this.select.emit(item.id);
  }
}
