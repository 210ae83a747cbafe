/*
 * Plays the welcome dialog and the tour hub through as a user would, with the real store and the
 * window's own providers. Only the step driver is replaced, so the tests can see which tour a
 * dialog starts without running it. Dialogs open after a wait, because their code is loaded on
 * demand, and each test therefore waits for a text before it presses anything.
 */
import { TestBed } from '@angular/core/testing';

import { TourStore } from '../../kit/tour/tour';
import { TourStepDriver } from '../../kit/tour/tour-step-driver';
import { ShellDialogs } from '../dialogs';
import { openRequestedDialogs } from '../requested-dialogs';
import { windowProviders } from '../window-providers';

describe('dialogs of the tours', () => {
  const startTour = vi.fn();
  let tours: TourStore;

  beforeEach(() => {
    // Starts each test without stored preferences or progress, which would otherwise carry over
    // from the one before.
    localStorage.clear();
    startTour.mockClear();
    TestBed.configureTestingModule({
      providers: [...windowProviders, { provide: TourStepDriver, useValue: { startTour } }],
    });
    TestBed.runInInjectionContext(openRequestedDialogs);
    tours = TestBed.inject(TourStore);
  });

  const dialog = () => document.querySelector('cdk-dialog-container');
  const shows = (text: string) =>
    vi.waitFor(() => {
      // Renders on every try, since the dialog may have arrived since the last one. Runs of white
      // space are then folded, so line breaks in a template don't matter.
      TestBed.tick();
      expect(dialog()?.textContent.replaceAll(/\s+/g, ' ')).toContain(text);
    });

  function press(name: string) {
    const buttons = [...(dialog()?.querySelectorAll('button') ?? [])];
    buttons.find((button) => button.textContent.includes(name))?.click();
    TestBed.tick();
  }

  it('leads a new user to a goal, and remembers not to ask again', async () => {
    tours.openWelcome();
    await shows('What would you like to accomplish today?');
    // Ticks the checkbox before the goal is chosen, because choosing closes the dialog.
    dialog()?.querySelector('input')?.click();
    press('Build an App');
    expect(dialog()).toBeNull();
    expect(startTour).toHaveBeenCalledExactlyOnceWith('first-app');
    expect(tours.preferences()).toMatchObject({
      welcomeDismissed: true,
      dontShowWelcomeOnLaunch: true,
    });
  });

  it('finds a tour, goes on where it was left, and asks before all progress goes', async () => {
    // Steps count from 0, so 1 is what the hub shows as 'Step 2 of 3'.
    tours.startTour('first-workflow', 1);
    tours.startTour('first-app');
    // Skips the tour started last, 'first-app', and leaves 'first-workflow' to be resumed.
    tours.skipTour();
    tours.openHub();
    await shows('Step 2 of 3');
    press('Projects');
    const articles = () => dialog()?.querySelectorAll('article').length;
    expect(articles()).toBe(1);
    press('All Tours');
    const search = dialog()?.querySelector('input');
    // Capitals and outer spaces are there on purpose: the search must still find its one tour.
    if (search) search.value = ' AUTOMATION ';
    search?.dispatchEvent(new Event('input'));
    TestBed.tick();
    expect(articles()).toBe(1);

    press('Reset All Progress');
    press('Cancel');
    // The first press only asks; after Cancel the progress must still be there.
    expect(tours.progress()).not.toEqual({});
    press('Resume');
    // Starting tours on the store above did not reach the driver, so Resume accounts for the
    // single call.
    expect(startTour).toHaveBeenCalledExactlyOnceWith('first-workflow', 1);
    expect(dialog()).toBeNull();
    expect(tours.isHubOpen()).toBe(false);

    // Opens the hub directly this time, not through the store, and the progress must still show.
    await TestBed.inject(ShellDialogs).show('tourHub');
    await shows('Step 2 of 3');
    press('Reset All Progress');
    press('Confirm');
    expect(tours.progress()).toEqual({});
  });
});
