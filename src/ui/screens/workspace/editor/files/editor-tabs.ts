/*
 * Turns clicks, keys, the wheel and dragging on the row of tabs into calls on `OpenFiles`, which
 * holds the files, their order and the active one. The class itself keeps only the state of a
 * drag, which starts with a path, follows the tab it is over, and ends with both signals back at
 * null. It also scrolls the active tab into view when the files or the width change.
 */
import {
  Component,
  DestroyRef,
  ElementRef,
  effect,
  inject,
  input,
  output,
  signal,
} from '@angular/core';

import { FileIconComponent } from '../../../../kit/icon/file-icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { LoaderComponent } from '../../../../kit/small/loader';
import { TabsDirective } from '../../../../kit/tabs/tabs';
import { baseName } from '../../base-name';
import { isModified } from './open-file';
import type { OpenFiles } from './open-files';

/** One tab for each open file. They are put in another order by dragging. */
@Component({
  selector: 'qx-editor-tabs',
  imports: [FileIconComponent, IconButtonComponent, LoaderComponent, TabsDirective],
  templateUrl: './editor-tabs.html',
  styleUrl: './editor-tabs.css',
})
export class EditorTabsComponent {
  readonly files = input.required<OpenFiles>();
  /** The user has clicked a tab, to go on in its text. */
  readonly chosen = output();

  private readonly host = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  /**
   * Null also while something from outside the row is dragged over it.
   */
  private readonly dragged = signal<string | null>(null);
  /** Where the dragged tab would go. */
  protected readonly dropIndex = signal<number | null>(null);

  protected readonly baseName = baseName;
  protected readonly isModified = isModified;

  constructor() {
    effect(() => {
      // These two reads only make the effect run again when the active file or the list changes.
      this.files().activePath();
      this.files().openFiles();
      // Waits until the new state is drawn; at once, the row could still have the old tab
      // selected.
      setTimeout(() => this.showChosen());
    });
    const resizes = new ResizeObserver(() => this.showChosen());
    resizes.observe(this.host);
    inject(DestroyRef).onDestroy(() => resizes.disconnect());
  }

  private showChosen(): void {
    const tab = this.host.querySelector('[aria-selected=true]');
    // The parent is scrolled, not just the selected element. With "nearest" nothing moves if it is
    // in view already.
    tab?.parentElement?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  }

  protected choose(path: string, event: MouseEvent): void {
    // A click made by a key has a `detail` of 0, one by the mouse at least 1.
    this.files().setActivePath(path);
    // After a key the user goes on among the tabs.
    if (event.detail === 0 || !(event.currentTarget instanceof HTMLElement)) return;
    event.currentTarget.blur();
    this.chosen.emit();
  }

  protected onKey(path: string, { key }: KeyboardEvent): void {
    if (key === 'Delete') void this.files().closeFile(path);
    if (key === 'Enter') this.files().pinFile(path);
  }

  protected onMiddleClick(path: string, event: MouseEvent): void {
    if (event.button !== 1) return;
    event.preventDefault();
    void this.files().closeFile(path);
  }

  /** A wheel that turns one way only moves the row too. */
  protected onWheel(event: WheelEvent): void {
    if (event.deltaX === 0 && event.currentTarget instanceof HTMLElement) {
      // A turn of 100 down moves the row 100 to the right.
      event.currentTarget.scrollLeft += event.deltaY;
    }
  }

  protected onTabDragStart(path: string, event: DragEvent): void {
    this.dragged.set(path);
    event.dataTransfer?.setData('text/plain', path);
  }

  protected onTabDragOver(index: number, event: DragEvent): void {
    if (this.dragged() === null) return;
    // The browser allows a drop only where this is called, so the return above keeps foreign drags
    // out.
    event.preventDefault();
    this.dropIndex.set(index);
  }

  protected onTabDrop(index: number, event: DragEvent): void {
    event.preventDefault();
    // Has to be read before `endDrag` clears it.
    const path = this.dragged();
    if (path !== null) this.files().moveTab(path, index);
    this.endDrag();
  }

  protected endDrag(): void {
    this.dragged.set(null);
    this.dropIndex.set(null);
  }
}
