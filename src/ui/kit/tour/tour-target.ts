import type { SpotlightRect } from './tour';

const LOOK_EVERY_MS = 100;
const GIVE_UP_AFTER_MS = 2000;
/** So long the spotlight waits where it was, so that it moves once when the next screen is quick. */
const STAY_FOR_MS = 300;

/**
 * The element that one step of a tour points at. It tells where the element is until it is stopped;
 * then it keeps silent, whatever it was still waiting for.
 */
export class TourTarget {
  private element: Element | undefined;
  private timer: ReturnType<typeof setTimeout> | undefined;
  private stopped = false;
  private readonly resizes = new ResizeObserver(() => this.measure());

  constructor(
    private readonly selector: string | undefined,
    private readonly tell: (place: SpotlightRect | null) => void,
  ) {}

  /**
   * Looks for the element, scrolls to it and stays with it while the screen around it settles: what
   * loads above the element moves it without changing its size.
   */
  find(startedAt = Date.now()): void {
    clearTimeout(this.timer);
    if (this.stopped) return;
    if (!this.selector) {
      this.tell(null);
      return;
    }
    const known = this.element;
    const element = this.look();
    if (element !== known) {
      element?.scrollIntoView({ behavior: 'smooth', block: 'nearest', inline: 'nearest' });
    }
    const waited = Date.now() - startedAt;
    if (element || waited >= STAY_FOR_MS) this.measure();
    if (waited < GIVE_UP_AFTER_MS) {
      this.timer = setTimeout(() => this.find(startedAt), LOOK_EVERY_MS);
    }
  }

  measure(): void {
    if (this.stopped) return;
    const box = this.look()?.getBoundingClientRect();
    this.tell(box ? { top: box.top, left: box.left, width: box.width, height: box.height } : null);
  }

  stop(): void {
    this.stopped = true;
    clearTimeout(this.timer);
    this.resizes.disconnect();
  }

  private look(): Element | undefined {
    if (!this.selector || isShown(this.element)) return this.element;
    this.resizes.disconnect();
    this.element = [...document.querySelectorAll(this.selector)].find(isShown);
    if (this.element) this.resizes.observe(this.element);
    return this.element;
  }
}

const isShown = (element: Element | undefined) => element?.checkVisibility() ?? false;
