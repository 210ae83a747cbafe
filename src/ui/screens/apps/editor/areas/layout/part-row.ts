/*
 * Draws one page or section as a row with its number, title and menu, and reports what is asked of
 * it. The row changes nothing itself: titles and actions leave as outputs for the owner to carry
 * out. Dragging goes through the injected `DragOrder` instead, which the host asks whether this
 * row is the one dragged over.
 */
import { Component, ElementRef, computed, inject, input, output } from '@angular/core';

import type { FormPage, FormSection } from '#shared/forms/layout';

import { ActionMenuComponent } from '../../../../../kit/menu/action-menu';
import type { ActionMenuItem } from '../../../../../kit/menu/menu-entries';
import { DragOrder } from '../../drag-order';

/**
 * These are also the ids of the menu entries, and the layout area has a case for each.
 */
export type PartAction = 'up' | 'down' | 'duplicate' | 'remove';

/** A page or section with its title, in its place among the others. */
@Component({
  selector: 'qx-part-row',
  imports: [ActionMenuComponent],
  host: {
    '[attr.data-part-id]': 'part().id',
    '[class.drag-over]': 'drag.dragOverId() === part().id',
    '(dragover)': 'drag.dragOver(kind(), part().id, $event)',
    '(drop)': 'drag.dropReorder(kind(), part().id, $event)',
    '(keydown.alt.arrowup)': "move('up', $event)",
    '(keydown.alt.arrowdown)': "move('down', $event)",
  },
  template: `
    <div class="line">
      <span
        class="place"
        draggable="true"
        title="Drag to reorder"
        (dragstart)="startDrag($event)"
        (dragend)="drag.endDrag()"
        >{{ index() + 1 }}</span
      >
      <ng-content select="[before]" />
      <input
        #title
        class="title qx-input"
        [attr.aria-label]="'Title of ' + kind() + ' ' + (index() + 1)"
        [placeholder]="'Untitled ' + kind()"
        [value]="part().title"
        (input)="titleChange.emit(title.value)"
      />
      <ng-content select="[beside]" />
      <qx-action-menu
        [label]="'More for ' + (part().title || 'this ' + kind())"
        [items]="menu()"
        (select)="run($event)"
      />
    </div>
    <ng-content />
  `,
  styleUrl: './part-row.css',
})
export class PartRowComponent {
  protected readonly drag = inject(DragOrder);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  readonly kind = input.required<'page' | 'section'>();
  readonly part = input.required<FormPage | FormSection>();
  readonly index = input.required<number>();
  /**
   * A row does not know how long its list is, so the owner has to say which one is last.
   */
  readonly isLast = input(false);
  /**
   * Sent with each keystroke, not once the title is left.
   */
  readonly titleChange = output<string>();
  readonly act = output<PartAction>();

  /**
   * The first row cannot go up and the last cannot go down; a single row can do neither. `keys`
   * names the combinations the host listens for, so both must change together.
   */
  protected readonly menu = computed((): readonly ActionMenuItem[] => [
    {
      id: 'up',
      label: 'Move up',
      icon: 'arrow-up',
      keys: 'alt+ArrowUp',
      disabled: this.index() === 0,
    },
    {
      id: 'down',
      label: 'Move down',
      icon: 'arrow-down',
      keys: 'alt+ArrowDown',
      disabled: this.isLast(),
    },
    { id: 'duplicate', label: 'Duplicate', icon: 'copy' },
    { id: 'remove', label: 'Remove', icon: 'trash', danger: true, startsGroup: true },
  ]);

  protected run(id: string): void {
    // The cast holds as long as every menu id is a `PartAction`; the compiler does not check it.
    this.act.emit(id as PartAction);
  }

  protected move(action: 'up' | 'down', event: Event): void {
    // Runs even where the row cannot move, so the browser does not act on the keys itself. They
    // also work from inside the title, as key events bubble up to the host.
    event.preventDefault();
    // Repeats the limits of the menu, as a key press does not pass through its disabled entries.
    if (action === 'up' ? this.index() > 0 : !this.isLast()) this.act.emit(action);
  }

  /** The whole row follows the pointer. */
  protected startDrag(event: DragEvent): void {
    this.drag.startDrag(this.kind(), this.part().id, event);
    // Only the number is draggable, so the browser would show just that under the pointer. The
    // image is held 12 pixels in from its top left corner.
    event.dataTransfer?.setDragImage(this.element, 12, 12);
  }
}
