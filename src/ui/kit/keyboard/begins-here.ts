import { Directive, ElementRef, afterNextRender, inject, input } from '@angular/core';

/** What the user is in the middle of. */
const BUSY = 'input, textarea, [contenteditable=true], cdk-dialog-container';

/** Marks the field with which a new record begins: it has the focus as soon as it is there. */
@Directive({ selector: '[qxBeginsHere]' })
export class BeginsHereDirective {
  readonly qxBeginsHere = input.required<boolean>();

  constructor() {
    const field = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    afterNextRender(() => {
      if (this.qxBeginsHere() && !document.activeElement?.closest(BUSY)) field.focus();
    });
  }
}
