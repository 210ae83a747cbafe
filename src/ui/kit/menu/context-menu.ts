import type { ConnectedPosition } from '@angular/cdk/overlay';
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
import type { PanelPlace } from './panel-place';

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
    <ng-template [qxFloatingPanel]="owner()" [place]="place" onScroll="close">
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
  private point: MenuPoint = { x: 0, y: 0 };

  /** Opens once the entries are those of what was just chosen, and goes to the first. */
  openAt(point: MenuPoint): void {
    this.panel().close();
    this.point = point;
    const open = () => {
      this.panel().open();
      this.panel().element?.querySelector<HTMLElement>('button:not(:disabled)')?.focus();
    };
    afterNextRender(open, { injector: this.injector });
  }

  /** Away from the point to the side that has room. */
  protected readonly place = ({ left, top }: DOMRect): PanelPlace => {
    const at = { originX: 'start', originY: 'top' } as const;
    const offset = { offsetX: this.point.x - left, offsetY: this.point.y - top };
    const corners = ['top', 'bottom'].flatMap((overlayY) =>
      ['start', 'end'].map((overlayX) => ({ ...at, ...offset, overlayX, overlayY })),
    );
    return { positions: corners as ConnectedPosition[] };
  };

  protected pick(item: ActionMenuItem): void {
    this.panel().close();
    this.panel().focusTrigger();
    this.select.emit(item.id);
  }
}
