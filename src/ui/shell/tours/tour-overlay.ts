/*
 * Draws the running tour over the page and looks after the keyboard focus while it runs. The store
 * tells the spotlit rectangle and the active step; from these the hole in the dimming is computed,
 * and from the hole and the window size the place of the card. One effect remembers what had the
 * focus before the tour, and another keeps it in the card.
 */
import { A11yModule } from '@angular/cdk/a11y';
import {
  Component,
  DOCUMENT,
  type ElementRef,
  Injector,
  afterNextRender,
  afterRenderEffect,
  computed,
  effect,
  inject,
  signal,
  viewChild,
} from '@angular/core';

import { IconComponent } from '../../kit/icon/icon';
import { TourStore } from '../../kit/tour/tour';
import { TourStepDriver } from '../../kit/tour/tour-step-driver';
import { holeAround, placeCard } from './card-position';

/** The running tour: all but the element that it explains is dimmed, and a card stands beside it. */
@Component({
  selector: 'qx-tour-overlay',
  imports: [A11yModule, IconComponent],
  templateUrl: './tour-overlay.html',
  styleUrl: './tour-overlay.css',
  host: { '(window:resize)': 'windowSize.set(measureWindow())' },
})
export class TourOverlayComponent {
  protected readonly tours = inject(TourStore);
  protected readonly driver = inject(TourStepDriver);
  private readonly document = inject(DOCUMENT);
  private readonly injector = inject(Injector);
  private readonly card = viewChild<ElementRef<HTMLElement>>('card');
  private readonly nextButton = viewChild<ElementRef<HTMLElement>>('next');

  /**
   * Must stand before windowSize, whose initial value calls it; the resize listener calls it
   * again.
   */
  protected readonly measureWindow = () => ({ width: innerWidth, height: innerHeight });
  protected readonly windowSize = signal(this.measureWindow());
  protected readonly hole = computed(() =>
    holeAround(this.tours.spotlightRect(), this.tours.activeStep()?.highlightPadding),
  );
  protected readonly position = computed(() =>
    placeCard(this.hole(), this.windowSize(), this.tours.activeStep()?.placement),
  );

  constructor() {
    effect((onCleanup) => {
      // Only isTourActive is tracked, so a change of step does not replace the remembered element.
      // This effect runs before the one below moves the focus into the card.
      if (!this.tours.isTourActive()) return;
      const before = this.document.activeElement;
      // Waits for the render that removes the card, so that returnFocus sees where the focus
      // really ended up.
      onCleanup(() => afterNextRender(() => this.returnFocus(before), { injector: this.injector }));
    });
    // Also when the button that had the focus is gone.
    afterRenderEffect(() => {
      // A focus already inside the card is left alone, so a step change does not pull it from
      // another button there.
      const isElsewhere = !this.card()?.nativeElement.contains(this.document.activeElement);
      if (this.tours.activeStep() && isElsewhere) this.nextButton()?.nativeElement.focus();
    });
  }

  /** The tour may have left the screen on which it was started, and a dialog may have opened. */
  private returnFocus(before: Element | null): void {
    const { activeElement, body } = this.document;
    // A focus on something other than the body belongs to whatever opened meanwhile, and is not
    // taken away.
    if (activeElement && activeElement !== body) return;
    const isThere = before instanceof HTMLElement && before.isConnected && before !== body;
    const target = isThere ? before : this.document.getElementById('main-content');
    target?.focus({ preventScroll: true });
  }
}
