import { addAriaReferencedId, removeAriaReferencedId } from '@angular/cdk/a11y';
import {
  type FlexibleConnectedPositionStrategy,
  type OverlayRef,
  createFlexibleConnectedPositionStrategy,
  createOverlayRef,
} from '@angular/cdk/overlay';
import { TemplatePortal } from '@angular/cdk/portal';
import {
  DestroyRef,
  Directive,
  Injector,
  TemplateRef,
  ViewContainerRef,
  booleanAttribute,
  inject,
  input,
  output,
  signal,
} from '@angular/core';

import type { PanelPlace } from './panel-place';

/** Pixels that stay free at the edges of the window. */
const MARGIN = 8;

/** The open panels of the window, the newest last. Keys belong to the newest. */
const openPanels: FloatingPanelDirective[] = [];

/**
 * Shows a template beside its trigger, above dialogs, until the user turns to something else.
 *
 * - A press outside and Escape close it; so does a trigger that scrolls out of view.
 * - Tab treats the panel as if it stood right after its trigger.
 * - Focus inside the panel goes back to the trigger when it closes.
 */
@Directive({ selector: 'ng-template[qxFloatingPanel]' })
export class FloatingPanelDirective {
  private readonly injector = inject(Injector);
  private readonly template = inject(TemplateRef);
  private readonly container = inject(ViewContainerRef);

  readonly trigger = input.required<HTMLElement>({ alias: 'qxFloatingPanel' });
  /** Asked when the panel opens, and again when its trigger moves. */
  readonly place = input.required<(trigger: DOMRect) => PanelPlace>();
  /** What happens when the trigger scrolls, and when the window gets another size. */
  readonly onScroll = input<'follow' | 'stay'>('follow');
  readonly onResize = input<'follow' | 'close'>('close');
  /** Tab goes through the panel's own controls; otherwise it closes the panel and moves on. */
  readonly tabInside = input(false, { transform: booleanAttribute });
  /** The page behind can be used meanwhile. */
  readonly passive = input(false, { transform: booleanAttribute });
  /** Once for each closing, whatever caused it. */
  readonly closed = output();

  private readonly shown = signal(false);
  readonly isOpen = this.shown.asReadonly();
  private overlay: OverlayRef | undefined;
  private position: FlexibleConnectedPositionStrategy | undefined;
  private triggerBox: DOMRect | undefined;
  private whileOpen: AbortController | undefined;

  constructor() {
    inject(DestroyRef).onDestroy(() => this.remove());
  }

  /** The panel's element while it is open. */
  get element(): HTMLElement | undefined {
    return this.overlay?.overlayElement;
  }

  open(): void {
    if (this.overlay) return;
    this.position = createFlexibleConnectedPositionStrategy(this.injector, this.trigger())
      .withFlexibleDimensions(false)
      .withViewportMargin(MARGIN);
    this.overlay = createOverlayRef(this.injector, {
      hasBackdrop: !this.passive(),
      backdropClass: 'qx-overlay-backdrop',
      positionStrategy: this.position,
    });
    this.shown.set(true);
    openPanels.push(this);
    this.placeAtTrigger();
    this.overlay.attach(new TemplatePortal(this.template, this.container));
    this.overlay.updatePosition();
    this.listen(this.overlay);
  }

  close(): void {
    if (!this.overlay) return;
    // Before the panel goes, so that the focus never falls back to the page.
    if (this.element?.contains(document.activeElement)) this.focusTrigger();
    this.remove();
    this.closed.emit();
  }

  toggle(): void {
    if (this.overlay) this.close();
    else this.open();
  }

  focusTrigger(): void {
    this.trigger().focus({ preventScroll: true });
  }

  /** Whether the target belongs to the panel, its backdrop or its trigger. */
  holds(target: EventTarget | null): boolean {
    const parts = [this.trigger(), this.element, this.overlay?.backdropElement];
    return target instanceof Node && parts.some((part) => part?.contains(target));
  }

  private remove(): void {
    if (!this.overlay) return;
    openPanels.splice(openPanels.indexOf(this), 1);
    this.whileOpen?.abort();
    this.overlay.dispose();
    this.overlay = undefined;
    this.shown.set(false);
  }

  private placeAtTrigger(): void {
    this.triggerBox = this.trigger().getBoundingClientRect();
    const { positions, isFinal, ...size } = this.place()(this.triggerBox);
    this.position?.withPositions(positions).withPush(!isFinal);
    this.overlay?.updateSize({
      maxWidth: `calc(100vw - ${2 * MARGIN}px)`,
      maxHeight: `calc(100vh - ${2 * MARGIN}px)`,
      ...size,
    });
  }

  private listen({ overlayElement, backdropElement }: OverlayRef): void {
    this.whileOpen = new AbortController();
    const { signal: ended } = this.whileOpen;
    const early = { capture: true, signal: ended };
    document.addEventListener('keydown', (event) => this.onKey(event), early);
    document.addEventListener('pointerdown', (event) => this.onPress(event), early);
    document.addEventListener('scroll', () => this.onScrolled(), early);
    window.addEventListener('resize', () => this.onResized(), { signal: ended });
    backdropElement?.addEventListener('click', () => this.close());
    // Pressing the backdrop takes the focus from nothing.
    backdropElement?.addEventListener('mousedown', (event) => event.preventDefault());

    // Screen readers see nothing outside of a modal dialog but what the dialog owns.
    const dialog = this.trigger().closest('[aria-modal="true"]');
    if (!dialog) return;
    addAriaReferencedId(dialog, 'aria-owns', overlayElement.id);
    ended.addEventListener('abort', () =>
      removeAriaReferencedId(dialog, 'aria-owns', overlayElement.id),
    );
  }

  private onKey(event: KeyboardEvent): void {
    if (openPanels.at(-1) !== this || event.isComposing) return;
    if (event.key === 'Tab') this.onTab(event);
    if (event.key !== 'Escape') return;
    // Used up here: the dialog around the trigger stays open.
    event.stopPropagation();
    event.preventDefault();
    this.close();
  }

  private onTab(event: KeyboardEvent): void {
    const next = this.tabInside() ? this.nextStop(event.shiftKey) : undefined;
    // The browser moves on from the trigger.
    if (!next) return this.close();
    event.preventDefault();
    next.focus();
  }

  /** Where Tab leads, as if the panel's controls came right after the trigger. */
  private nextStop(isBackwards: boolean): HTMLElement | undefined {
    const elements = this.element?.querySelectorAll<HTMLElement>('*') ?? [];
    const inside = [...elements].filter((each) => each.tabIndex >= 0 && !each.matches(':disabled'));
    const stops = [this.trigger(), ...inside];
    const here = stops.findIndex((stop) => stop === document.activeElement);
    return here === -1 ? undefined : stops[here + (isBackwards ? -1 : 1)];
  }

  private onPress({ target }: Event): void {
    const panels = openPanels.slice(openPanels.indexOf(this));
    if (!panels.some((panel) => panel.holds(target))) this.close();
  }

  private onScrolled(): void {
    const { top, left } = this.trigger().getBoundingClientRect();
    // Other parts of the page may scroll, and so may the panel.
    const hasMoved = top !== this.triggerBox?.top || left !== this.triggerBox.left;
    if (!hasMoved || this.onScroll() === 'stay') return;
    // What loads moves the page too: only a trigger that is gone from view ends the panel.
    if (isOutOfView(this.trigger())) this.close();
    else this.follow();
  }

  private onResized(): void {
    if (this.onResize() === 'close') this.close();
    else this.follow();
  }

  private follow(): void {
    this.placeAtTrigger();
    this.overlay?.updatePosition();
  }
}

/** Whether something around the element has scrolled it away. */
function isOutOfView(element: HTMLElement): boolean {
  const box = element.getBoundingClientRect();
  for (let frame = element.parentElement; frame; frame = frame.parentElement) {
    if (getComputedStyle(frame).overflow === 'visible') continue;
    const edges = frame.getBoundingClientRect();
    const isBeside = box.right < edges.left || box.left > edges.right;
    if (isBeside || box.bottom < edges.top || box.top > edges.bottom) return true;
  }
  return false;
}
