import {
  DestroyRef,
  Directive,
  ElementRef,
  Injector,
  afterNextRender,
  inject,
  input,
  signal,
} from '@angular/core';

/** So near to the end, the reader wants to see what comes. */
const NEAR_END = 32;

/** A scrolling element that stays at its end when more comes, until its reader scrolls back. */
@Directive({
  selector: '[qxFollowEnd]',
  exportAs: 'qxFollowEnd',
  host: { '(scroll)': 'onScroll()' },
})
export class FollowEndDirective {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  /** False where there is nothing to follow: an introduction is read from its beginning. */
  readonly enabled = input(true, { alias: 'qxFollowEnd' });
  private readonly follows = signal(true);
  private lastTop = 0;
  /** A smaller view would hide the end. */
  private readonly resizes = new ResizeObserver(() => this.onMore());
  /** What stands last may grow once it is there, as by the changes that a request shows. */
  private last: Element | null = null;

  /** False while the reader is further up. */
  readonly isFollowing = this.follows.asReadonly();

  constructor() {
    this.resizes.observe(this.element);
    inject(DestroyRef).onDestroy(() => this.resizes.disconnect());
  }

  onMore(): void {
    if (this.follows()) afterNextRender(() => this.showEnd(), { injector: this.injector });
  }

  follow(): void {
    this.follows.set(true);
    this.onMore();
  }

  private showEnd(): void {
    if (!this.enabled()) return;
    const { scrollHeight, clientHeight, lastElementChild: last } = this.element;
    if (last && last !== this.last) {
      if (this.last) this.resizes.unobserve(this.last);
      this.resizes.observe(last);
      this.last = last;
    }
    // A question that is higher than the view is read from its beginning.
    const isHighQuestion = last?.role === 'group' && last.clientHeight > clientHeight;
    if (isHighQuestion) last.scrollIntoView({ block: 'start' });
    else this.element.scrollTop = scrollHeight;
  }

  protected onScroll(): void {
    const { scrollHeight, scrollTop, clientHeight } = this.element;
    if (scrollHeight - scrollTop - clientHeight < NEAR_END) this.follows.set(true);
    // More may have come since: only whoever scrolls back wants to stay.
    else if (scrollTop < this.lastTop) this.follows.set(false);
    this.lastTop = scrollTop;
  }
}
