/*
 * Runs TourStepDriver with the real TourStore and router on fake timers, over a page whose
 * elements the tests add by hand. Geometry and visibility are faked, so a spotlight is recognised
 * by its top value alone. The tests cover late elements, navigation between steps, double clicks
 * and the keyboard.
 */
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';

import { emptyScreens } from '../../shell/empty-screens.fixture';
import { TourStore } from './tour';
import type { TourAnchor } from './tour-anchors';
import { TourStepDriver } from './tour-step-driver';

const OVERVIEW = 'getting-started-overview';

describe('TourStepDriver', () => {
  let driver: TourStepDriver;
  let tours: TourStore;

  beforeEach(async () => {
    // TourStore reads localStorage when it is created, so this has to come before the inject
    // calls.
    localStorage.clear();
    vi.useFakeTimers();
    vi.stubGlobal(
      'ResizeObserver',
      class {
        observe() {}
        disconnect() {}
      },
    );
    // TourTarget accepts only elements that report themselves visible.
    Element.prototype.checkVisibility = () => true;
    Element.prototype.scrollIntoView = () => undefined;
    TestBed.configureTestingModule({ providers: [provideRouter(emptyScreens)] });
    driver = TestBed.inject(TourStepDriver);
    tours = TestBed.inject(TourStore);
  });
  afterEach(() => {
    document.body.replaceChildren();
    vi.unstubAllGlobals();
    vi.useRealTimers();
  });

  // The tick runs the effect that creates the target for the current step; without it no search
  // timer would exist to advance.
  async function pass(milliseconds: number) {
    TestBed.tick();
    await vi.advanceTimersByTimeAsync(milliseconds);
  }

  function add(anchor: TourAnchor, top: number) {
    const element = document.body.appendChild(document.createElement('div'));
    element.dataset['tourId'] = anchor;
    element.getBoundingClientRect = () => new DOMRect(0, top, 10, 10);
  }

  it('finds an element that comes late, and never one of a step that was left', async () => {
    await driver.startTour(OVERVIEW, 1);
    // Longer than the 300 ms the spotlight may linger, shorter than the 2000 ms after which the
    // search ends.
    await pass(1500);
    expect(tours.spotlightRect()).toBeNull();
    add('sidebar-navigation', 1);
    await pass(100);
    expect(tours.spotlightRect()?.top).toBe(1);

    document.body.replaceChildren();
    await driver.nextStep();
    await pass(200);
    await driver.nextStep();
    add('nav-agents', 3);
    await pass(0);
    expect(tours.spotlightRect()?.top).toBe(3);
    // This step was left while its search was still running; its target is stopped, so the late
    // element must not take the spotlight.
    add('sidebar-search', 2);
    await pass(3000);
    expect(tours.spotlightRect()?.top).toBe(3);
  });

  it('shows the screen of a step first, and takes two quick clicks for one', async () => {
    const router = TestBed.inject(Router);
    expect(await driver.startTour('no-such-tour')).toBe(false);
    await driver.startTour('first-workflow', 1);
    expect(router.url).toBe('/workflows');
    // Both calls start from the same step. Whichever finishes second sees that the active step has
    // changed and does nothing.
    await Promise.all([driver.nextStep(), driver.nextStep()]);
    expect([router.url, tours.activeStepIndex()]).toEqual(['/tasks', 2]);
    await driver.nextStep();
    expect([router.url, tours.isTourActive()]).toEqual(['/tasks', false]);
  });

  it.each([
    ['ArrowRight', 1, 'div', 2],
    ['ArrowRight', 1, 'textarea', 1],
    ['ArrowRight', 4, 'div', 4],
    ['ArrowLeft', 1, 'div', 0],
    ['ArrowLeft', 0, 'div', 0],
    ['Enter', 1, 'div', 1],
    ['Escape', 1, 'input', undefined],
  ])('%s on step %i with the focus in a %s leads to %s', async (key, from, tag, to) => {
    await driver.startTour(OVERVIEW, from);
    const target = document.body.appendChild(document.createElement(tag));
    const event = new KeyboardEvent('keydown', { key, bubbles: true, cancelable: true });
    target.dispatchEvent(event);
    expect(tours.isTourActive() ? tours.activeStepIndex() : undefined).toBe(to);
    // A key the tour does not use must reach the screen behind it.
    expect(event.defaultPrevented).toBe(to !== from);
  });
});
