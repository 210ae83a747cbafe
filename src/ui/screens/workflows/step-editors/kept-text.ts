import { Directive, ElementRef, effect, inject, input } from '@angular/core';

/**
 * Shows a text that is stored in a tidier form than it is typed: without blanks at its end, or with
 * a word where nothing was left. What the user types stays as it is until they leave the field.
 */
@Directive({
  selector: 'input[qxKeptText], textarea[qxKeptText]',
  host: { '(blur)': 'show()' },
})
export class KeptTextDirective {
  readonly text = input.required<string>({ alias: 'qxKeptText' });
  private readonly field =
    inject<ElementRef<HTMLInputElement | HTMLTextAreaElement>>(ElementRef).nativeElement;

  constructor() {
    effect(() => {
      this.text();
      if (document.activeElement !== this.field) this.show();
    });
  }

  protected show(): void {
    this.field.value = this.text();
  }
}
