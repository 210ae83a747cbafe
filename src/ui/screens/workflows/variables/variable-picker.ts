/*
 * Shows a button that opens a floating list of variables by group and emits the chosen one as a
 * template reference. It does not write into the field itself: the host does that on pick.
 * Afterwards the list closes and the focus goes to the field directly before this element, with
 * the caret at the end. Whether the list is open is known to the panel directive alone; the
 * component only reads it.
 */
import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  booleanAttribute,
  computed,
  inject,
  input,
  output,
  viewChild,
} from '@angular/core';

import { IconComponent } from '../../../kit/icon/icon';
import { moveFocus } from '../../../kit/menu/arrow-keys';
import { FloatingPanelDirective } from '../../../kit/menu/floating-panel';
import { type PanelPlace, positionsAt } from '../../../kit/menu/panel-place';
import { type VariableGroup, type VariableItem, referenceTo } from './variable-group';

const positions = positionsAt(6, ['below-end', 'above-end']);

/** A small button behind a field that offers variables. What to do with the text is up to the host. */
@Component({
  selector: 'qx-variable-picker',
  imports: [FloatingPanelDirective, IconComponent],
  template: `
    <button
      #trigger
      type="button"
      class="qx-icon-button"
      title="Insert variable"
      aria-label="Insert a variable"
      aria-haspopup="listbox"
      [class.compact]="compact()"
      [class.qx-icon-button-small]="compact()"
      [attr.aria-expanded]="open()"
      (click)="toggle()"
    >
      <qx-icon name="code" [size]="compact() ? 14 : 16" />
    </button>
    <ng-template [qxFloatingPanel]="trigger" [place]="place" tabInside>
      <div class="qx-popover" role="listbox" aria-label="Variables" (keydown)="moveFocus($event)">
        @for (group of groups(); track group.label) {
          @if (group.items.length > 0) {
            <div role="group" [attr.aria-label]="group.label">
              <div class="heading" aria-hidden="true">{{ group.label }}</div>
              @for (item of group.items; track item.token) {
                <button
                  type="button"
                  role="option"
                  aria-selected="false"
                  class="qx-popover-item"
                  (click)="choose(item)"
                >
                  <code>{{ item.token }}</code>
                  @if (item.hint) {
                    <span>{{ item.hint }}</span>
                  }
                </button>
              }
            </div>
          }
        }
        @if (isEmpty()) {
          <p>There are no variables to use here yet.</p>
        }
      </div>
    </ng-template>
  `,
  styleUrl: './variable-picker.css',
})
export class VariablePickerComponent {
  readonly groups = input<readonly VariableGroup[]>([]);
  /**
   * The transform lets a template write the bare attribute compact for true.
   */
  readonly compact = input(false, { transform: booleanAttribute });
  /** "{{ results.userId }}" */
  readonly pick = output<string>();

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  /**
   * A required query throws when read before the template exists, so it is read inside computed
   * values and handlers, not during construction.
   */
  private readonly panel = viewChild.required(FloatingPanelDirective);
  protected readonly open = computed(() => this.panel().isOpen());
  /**
   * Also true for no groups at all, so the list shows its message in both cases.
   */
  protected readonly isEmpty = computed(() =>
    this.groups().every(({ items }) => items.length === 0),
  );
  protected readonly place = (): PanelPlace => ({ positions, width: 320, maxHeight: 360 });
  protected readonly moveFocus = moveFocus;

  protected toggle(): void {
    this.panel().toggle();
    // Moves the focus into the list, where keydown events reach moveFocus. Without an element or
    // an option there is nothing to focus, which the optional calls allow for.
    this.panel().element?.querySelector('button')?.focus();
  }

  /** The user goes on in the field, behind the variable. */
  protected choose({ token }: VariableItem): void {
    this.pick.emit(referenceTo(token));
    this.panel().close();
    // The host must place this element right after its input or textarea. With anything else in
    // between, the reference is still emitted, but the focus is not moved.
    const field = this.element.previousElementSibling;
    if (!(field instanceof HTMLInputElement || field instanceof HTMLTextAreaElement)) return;
    // Waits for the next render, when the host's new text can be in the field. Measured at once,
    // the length would be that of the old text and the caret would land before the inserted
    // variable.
    afterNextRender(
      () => {
        field.focus();
        // Start and end are equal, which sets the caret and selects nothing.
        field.setSelectionRange(field.value.length, field.value.length);
      },
      { injector: this.injector },
    );
  }
}
