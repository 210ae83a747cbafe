/*
 * Shows one setting as an input and reports its text when the browser fires `change`, not on each
 * key. The owner decides what to store and hands it back through `value`, which the box then
 * shows.
 */
import {
  Component,
  Injector,
  afterNextRender,
  booleanAttribute,
  inject,
  input,
  output,
} from '@angular/core';

/** A text or number that counts once its field is left. What became of it shows there then. */
@Component({
  selector: 'qx-setting-line',
  template: `
    <label class="qx-field">
      <span class="qx-label">{{ label() }}</span>
      <input
        #box
        class="qx-input"
        autocomplete="off"
        [class.qx-mono]="code()"
        [type]="isNumber() ? 'number' : 'text'"
        [maxLength]="most()"
        [placeholder]="placeholder()"
        [value]="value() ?? ''"
        (change)="leave(box)"
      />
    </label>
  `,
  styles: `
    :host {
      display: block;
      min-width: 0;
    }
  `,
})
export class SettingLineComponent {
  private readonly injector = inject(Injector);

  readonly label = input.required<string>();
  readonly value = input<string | number>();
  readonly placeholder = input('');
  /** How many characters fit. */
  readonly most = input(200);
  /**
   * Browsers ignore `maxlength` on number inputs, so `most` limits text only.
   */
  readonly isNumber = input(false, { transform: booleanAttribute });
  /** A machine reads it. */
  readonly code = input(false, { transform: booleanAttribute });
  /**
   * Always text, for numbers too; the owner converts it.
   */
  readonly entered = output<string>();

  protected leave(box: HTMLInputElement): void {
    this.entered.emit(box.value);
    // If the owner keeps its old value, the binding sees no change and leaves the box alone. With
    // 320 kept after 9999 was typed, this puts 320 back.
    const show = () => void (box.value = String(this.value() ?? ''));
    afterNextRender(show, { injector: this.injector });
  }
}
