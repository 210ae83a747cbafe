/*
 * Checks TourStore through its public signals and through what it leaves in localStorage, then the
 * milestone sentences and the tour definitions themselves. The store tests rely on storage being
 * cleared before the store is injected, since it reads the stored values once, on creation.
 */
import { signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';

import { DOMAIN_STORES } from '../../services/domain-stores';
import { ProviderStore } from '../../services/provider-store';
import { type MilestoneFacts, milestonesOf } from './milestones';
import { TourStore } from './tour';
import { tours } from './tours';

const TOUR = 'getting-started-overview';
const steps = tours.find(({ id }) => id === TOUR)!.steps.map(({ id }) => id);
/**
 * Parses the raw entry, so the tests see what a later launch would read, not the signals.
 */
const stored = (key: 'progress' | 'preferences') =>
  JSON.parse(localStorage.getItem(`orvane:tour:${key}.v1`) ?? 'null');

describe('TourStore', () => {
  beforeEach(() => localStorage.clear());

  it('remembers how far each tour was followed', () => {
    const store = TestBed.inject(TourStore);
    expect(store.startTour('no-such-tour')).toBe(false);
    // A negative start is clamped to step 0.
    expect(store.startTour(TOUR, -3)).toBe(true);
    store.nextStep();
    store.nextStep();
    store.previousStep();
    // From 0, two steps forward and one back end at index 1. Going back takes no step off the
    // completed list, hence two ids.
    const { startedAt } = stored('progress')[TOUR];
    expect(stored('progress')[TOUR]).toMatchObject({
      status: 'in_progress',
      currentStepIndex: 1,
      completedStepIds: steps.slice(0, 2),
      completedAt: null,
    });

    store.skipTour();
    expect(store.isTourActive()).toBe(false);
    expect(stored('progress')[TOUR]).toMatchObject({ status: 'skipped', currentStepIndex: 1 });
    expect(stored('preferences').activeTourId).toBeNull();

    // 99 is clamped to the last step, so a single nextStep finishes the tour and marks the steps
    // it jumped over as done too.
    store.startTour(TOUR, 99);
    expect(store.isLastStep()).toBe(true);
    store.nextStep();
    expect(stored('progress')[TOUR]).toMatchObject({
      status: 'completed',
      completedStepIds: steps,
      startedAt,
    });
    expect(store.milestones()[0]).toMatchObject({ completed: true, tourCompleted: true });

    // Starting again reopens a completed record and clears completedAt; previousStep on step 0
    // changes nothing.
    store.startTour(TOUR);
    store.previousStep();
    expect(stored('progress')[TOUR]).toMatchObject({ status: 'in_progress', completedAt: null });
  });

  it('starts from what is stored, filled up with defaults', () => {
    localStorage.setItem('orvane:tour:preferences.v1', '{"welcomeDismissed":true}');
    // Broken JSON has to count as no progress, not stop the store from being created.
    localStorage.setItem('orvane:tour:progress.v1', '{broken');
    const store = TestBed.inject(TourStore);
    expect(store.preferences()).toMatchObject({ welcomeDismissed: true, dismissedCoachMarks: [] });
    expect(store.progress()).toEqual({});
  });

  it('hides the milestones when they are dismissed or all done, until a reset', () => {
    const documents = signal([{ index: { status: 'indexed' } }]);
    // A built-in app, which must not complete the app milestone.
    const apps = signal([{ id: 'seed-app-format-express' }]);
    TestBed.overrideProvider(ProviderStore, { useValue: { isAgentConfigured: signal(true) } });
    TestBed.overrideProvider(DOMAIN_STORES, {
      useValue: {
        knowledge: { documents },
        workflows: { workflows: signal([{}]) },
        apps: { apps },
      },
    });
    const store = TestBed.inject(TourStore);
    // Agent, knowledge and workflow are done: 3 of 5 gives 60. The user's own app makes it 4 of 5,
    // so 80.
    expect(store.milestoneProgressPercent()).toBe(60);
    apps.update((builtIn) => [...builtIn, { id: 'app-of-the-user' }]);
    expect(store.milestoneProgressPercent()).toBe(80);
    expect(store.showsMilestonePanel()).toBe(true);
    store.dismissCoachMark('dashboard-getting-started:dismissed');
    // Repeated on purpose: the key must be stored once.
    store.dismissCoachMark('dashboard-getting-started:dismissed');
    expect(stored('preferences').dismissedCoachMarks).toHaveLength(1);
    expect(store.showsMilestonePanel()).toBe(false);
    store.resetAllProgress();
    expect(store.showsMilestonePanel()).toBe(true);
    store.startTour(TOUR);
    // The overview tour was the last open milestone, so the panel now hides because of 100
    // percent, not because of a dismissal.
    store.finishTour();
    expect(store.showsMilestonePanel()).toBe(false);
  });
});

describe('milestonesOf', () => {
  it.each([
    [[], 'No documents in your Knowledge Base yet.'],
    [['queued', 'failed'], '1 document still indexing.'],
    [['indexed', 'indexed', 'queued'], '2 documents indexed.'],
    [
      ['failed', undefined],
      '2 documents added, none indexed yet — build the index to finish this.',
    ],
  ])('tells where the knowledge base with %j stands', (documents, standing) => {
    const facts: MilestoneFacts = {
      agentConfigured: false,
      documents,
      workflows: 0,
      apps: 0,
      isTourCompleted: () => false,
    };
    // Index 2 is the knowledge milestone, so this depends on the order in milestonesOf.
    expect(milestonesOf(facts)[2]?.standing).toBe(standing);
  });
});

describe('tours', () => {
  it('lead from every milestone and have distinct steps', () => {
    const ids = tours.map(({ id }) => id);
    const facts = { agentConfigured: false, documents: [], workflows: 0, apps: 0 };
    // A milestone pointing at an unknown tour would have a link that startTour refuses.
    for (const { targetTourId } of milestonesOf({ ...facts, isTourCompleted: () => false })) {
      expect(ids).toContain(targetTourId);
    }
    expect(new Set(ids).size).toBe(ids.length);
    for (const tour of tours) {
      expect(new Set(tour.steps.map(({ id }) => id)).size, tour.id).toBe(tour.steps.length);
    }
  });
});
