/*
 * Keeps a text field and a two-way value in step: typing sets the value, and a value set from
 * outside is written into the field. The value also decides what stands at the end of the field, a
 * clear button when there is text or else the key hint, if one is given. Clearing by button or by
 * Escape takes the same path, which empties the value and keeps the user in the field.
 */
import {
  Component,
  type ElementRef,
  booleanAttribute,
  input,
  model,
  viewChild,
} from '@angular/core';

import { IconComponent } from '../icon/icon';
import { IconButtonComponent } from '../icon/icon-button';

/** Searches what the screen shows, while the user types. */
@Component({
  selector: 'qx-search-field',
  imports: [IconButtonComponent, IconComponent],
  template: `
    <input
      #field
      type="text"
      class="qx-input"
      [attr.aria-label]="label()"
      [attr.maxlength]="maxLength()"
      [placeholder]="placeholder()"
      [value]="value()"
      (input)="value.set(field.value)"
      (keydown.escape)="onEscape($event)"
    />
    <qx-icon [name]="busy() ? 'loader' : 'search'" [size]="14" [class.qx-spin]="busy()" />
    @if (value()) {
      <button
        qxIconButton="cancel"
        label="Clear search"
        small
        [size]="13"
        (click)="clear()"
      ></button>
    } @else if (keys()) {
      <kbd class="qx-kbd">{{ keys() }}</kbd>
    }
  `,
  styles: `
    /* Field, icon and button share one cell. */
    :host {
      display: grid;
      align-content: start;
      align-items: center;
    }

    :host > * {
      grid-area: 1 / 1;
    }

    input {
      padding-inline: 2rem;
      text-overflow: ellipsis;
    }

    /* Without keys, the end is free until there is something to clear. */
    :host(:not(:has(kbd))) input:placeholder-shown {
      padding-inline-end: var(--qx-space-2);
    }

    qx-icon {
      justify-self: start;
      margin-inline-start: 0.625rem;
      color: var(--qx-text-muted);
      pointer-events: none;
    }

    button {
      justify-self: end;
      margin-inline-end: 0.25rem;
    }

    kbd {
      justify-self: end;
      margin-inline-end: var(--qx-space-2);
      pointer-events: none;
    }
  `,
})
export class SearchFieldComponent {
  /**
   * Changes with each input event, without a delay, so a parent that starts costly work from it
   * has to wait by itself.
   */
  readonly value = model('');
  readonly label = input('Search');
  readonly placeholder = input('');
  /**
   * Undefined leaves the attribute out. The browser applies the limit to what the user enters, not
   * to a value set from code.
   */
  readonly maxLength = input<number>();
  /** The keys that lead here, to be learned while the field is empty. */
  readonly keys = input('');
  /** The answer is on its way. */
  readonly busy = input(false, { transform: booleanAttribute });

  /**
   * Exists only once the view has been created. Calling focus() or clear() before that throws.
   */
  private readonly field = viewChild.required<ElementRef<HTMLInputElement>>('field');

  clear(): void {
    // The clear button disappears as soon as the value is empty. Without moving focus to the
    // field, a keyboard user would lose their place.
    this.value.set('');
    this.focus();
  }

  /** Takes back the search first. Only an empty field leaves the key to what is around it. */
  protected onEscape(event: Event): void {
    if (!this.value()) return;
    // Keeps one key press from both clearing the search and, say, closing a dialog around it. The
    // next Escape finds the field empty and passes through.
    event.stopPropagation();
    this.clear();
  }

  focus(): void {
    this.field().nativeElement.focus();
  }
}
