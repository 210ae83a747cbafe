import { DestroyRef, Directive, ElementRef, inject, output } from '@angular/core';

/** The height of what lies over the top of the page, in pixels. */
const COVERED = 96;

/** Tells whether the element has been scrolled away, under the header that stays. */
@Directive({ selector: '[qxOutOfView]' })
export class OutOfViewDirective {
  readonly qxOutOfView = output<boolean>();

  constructor() {
    if (typeof IntersectionObserver === 'undefined') return;
    const observer = new IntersectionObserver(
      (entries) => this.qxOutOfView.emit(!entries.at(-1)?.isIntersecting),
      { rootMargin: `-${COVERED}px 0px 0px` },
    );
    observer.observe(inject<ElementRef<HTMLElement>>(ElementRef).nativeElement);
    inject(DestroyRef).onDestroy(() => observer.disconnect());
  }
}
