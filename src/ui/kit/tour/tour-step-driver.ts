import { DestroyRef, Service, effect, inject, untracked } from '@angular/core';
import { takeUntilDestroyed } from '@angular/core/rxjs-interop';
import { NavigationEnd, Router } from '@angular/router';
import { debounceTime, filter, fromEvent } from 'rxjs';

import { TourStore } from './tour';
import { TourTarget } from './tour-target';
import type { TourStep } from './tours';

const SCROLL_ENDS_AFTER_MS = 50;

/** Leads a tour over the live screens: shows each step's screen and keeps the spotlight on its element. */
@Service()
export class TourStepDriver {
  private readonly tours = inject(TourStore);
  private readonly router = inject(Router);
  /** Of the step that shows. */
  private target: TourTarget | undefined;

  constructor() {
    effect((onCleanup) => {
      const step = this.tours.activeStep();
      if (!step) return;
      const target = new TourTarget(step.targetSelector, (place) =>
        this.tours.setSpotlightRect(place),
      );
      this.target = target;
      onCleanup(() => {
        target.stop();
        this.target = undefined;
      });
      untracked(() => void this.show(step, target));
    });

    const ended = takeUntilDestroyed<unknown>();
    this.router.events
      .pipe(
        filter((event) => event instanceof NavigationEnd),
        ended,
      )
      .subscribe(() => this.target?.find());
    fromEvent(window, 'resize', { passive: true })
      .pipe(ended)
      .subscribe(() => this.target?.measure());
    fromEvent(window, 'scroll', { passive: true, capture: true })
      .pipe(debounceTime(SCROLL_ENDS_AFTER_MS), ended)
      .subscribe(() => this.target?.measure());

    // Before the screen behind the tour, which has keys of its own.
    const onKey = (event: KeyboardEvent) => this.onKey(event);
    window.addEventListener('keydown', onKey, { capture: true });
    inject(DestroyRef).onDestroy(() =>
      window.removeEventListener('keydown', onKey, { capture: true }),
    );
  }

  /** False when there is no such tour, or when the user stays on a screen with unsaved work. */
  async startTour(tourId: string, startIndex = 0): Promise<boolean> {
    const tour = this.tours.definitions().find(({ id }) => id === tourId);
    if (!tour || !(await this.goTo(tour.startRoute))) return false;
    return this.tours.startTour(tourId, startIndex);
  }

  nextStep(): Promise<void> {
    return this.move(1, () => this.tours.nextStep());
  }

  previousStep(): Promise<void> {
    return this.move(-1, () => this.tours.previousStep());
  }

  dismissTour(): void {
    this.tours.skipTour();
  }

  private async move(by: 1 | -1, change: () => void): Promise<void> {
    const step = this.tours.activeStep();
    const other = this.tours.activeTour()?.steps[this.tours.activeStepIndex() + by];
    const isThere = await this.goTo(other?.route);
    // A second click or a key may have moved the tour meanwhile.
    if (isThere && this.tours.activeStep() === step) change();
  }

  private async show({ route, delayMs }: TourStep, target: TourTarget): Promise<void> {
    await this.goTo(route);
    if (delayMs) await new Promise((resolve) => setTimeout(resolve, delayMs));
    target.find();
  }

  /** Whether the window is there now. */
  private async goTo(route: string | undefined): Promise<boolean> {
    if (!route || this.router.url.startsWith(route)) return true;
    return this.router.navigateByUrl(route);
  }

  private onKey(event: KeyboardEvent): void {
    // A dialog that opened above the tour has its own keys.
    if (!this.tours.isTourActive() || isWithin(event.target, '.cdk-overlay-container')) return;
    const action = this.actionOf(event);
    if (!action) return;
    event.preventDefault();
    event.stopPropagation();
    action();
  }

  private actionOf({ key, target }: KeyboardEvent): (() => void) | undefined {
    if (key === 'Escape') return () => this.tours.skipTour();
    if (isWithin(target, 'input, textarea')) return undefined;
    if (key === 'ArrowRight' && !this.tours.isLastStep()) return () => this.tours.nextStep();
    if (key === 'ArrowLeft' && !this.tours.isFirstStep()) return () => this.tours.previousStep();
    return undefined;
  }
}

const isWithin = (target: EventTarget | null, selector: string) =>
  target instanceof Element && target.closest(selector) !== null;
