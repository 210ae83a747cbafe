import { Component, Injector, afterNextRender, inject, input, output } from '@angular/core';

let instances = 0;

/** A number within its bounds. What is no number gives way to the one before. */
@Component({
  selector: 'qx-number-field',
  host: { class: 'qx-field' },
  template: `
    <label class="qx-label" [for]="id">{{ label() }}</label>
    <input
      #field
      type="number"
      class="qx-input"
      [id]="id"
      [min]="min()"
      [max]="max()"
      [step]="step()"
      [value]="value()"
      (change)="take(field)"
    />
  `,
  styles: `
    input {
      appearance: textfield;
      font-variant-numeric: tabular-nums;
    }

    input::-webkit-inner-spin-button {
      display: none;
    }
  `,
})
export class NumberFieldComponent {
  private readonly injector = inject(Injector);

  readonly label = input.required<string>();
  readonly value = input.required<number>();
  readonly min = input(0);
  readonly max = input(1);
  readonly step = input<number | 'any'>('any');
  readonly valueChange = output<number>();

  protected readonly id = `qx-number-${++instances}`;

  protected take(field: HTMLInputElement): void {
    const given = field.valueAsNumber;
    // Whoever gives 80 for a share means percent.
    const typed = this.max() === 1 && given > 1 ? given / 100 : given;
    const bounded = Math.min(this.max(), Math.max(this.min(), typed));
    const value = Number.isNaN(typed) ? this.value() : bounded;
    const whole = this.step() === 1 ? Math.round(value) : value;
    field.value = String(whole);
    this.valueChange.emit(whole);
    // Enter also sends the form, which may begin anew before this number was ever drawn.
    afterNextRender(() => (field.value = String(this.value())), { injector: this.injector });
  }
}
