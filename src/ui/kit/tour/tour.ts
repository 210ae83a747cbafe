/*
 * Holds the state of the guided tours in signals and mirrors progress and preferences to storage.
 * Private writable signals sit behind read-only ones, and the active tour, the active step, the
 * milestones and the panel's visibility are computed from them. A tour runs from startTour through
 * nextStep, previousStep or goToStep until finishTour or skipTour, which both close it through
 * endTour. Every stored change passes through keep, so signal and storage get the same value.
 * TourStepDriver follows activeStep and reports the element's place back through setSpotlightRect.
 */
import { Service, type WritableSignal, computed, inject, signal } from '@angular/core';

import { isBuiltInId } from '#shared/records/built-in';

import { DOMAIN_STORES } from '../../services/domain-stores';
import { ProviderStore } from '../../services/provider-store';
import { readStored, writeStored } from '../../services/stored-value';
import { milestonesOf } from './milestones';
import { tours } from './tours';

/**
 * One record per tour, replaced whole on every change and kept after the tour ends.
 */
export interface TourProgress {
  readonly tourId: string;
  readonly version: number;
  readonly status: 'in_progress' | 'completed' | 'skipped';
  readonly currentStepIndex: number;
  /**
   * Holds each id once and survives a restart of the tour, so it can name steps beyond
   * currentStepIndex.
   */
  readonly completedStepIds: readonly string[];
  /** ISO 8601 times. */
  readonly startedAt: string;
  readonly updatedAt: string;
  /**
   * Set by finishTour and cleared again when the tour is restarted; a skipped tour has null.
   */
  readonly completedAt: string | null;
}

export interface TourPreferences {
  readonly welcomeDismissed: boolean;
  readonly dontShowWelcomeOnLaunch: boolean;
  readonly contextualCoachMarksEnabled: boolean;
  /** Pieces of guidance that the user has closed, under keys that the screens choose. */
  readonly dismissedCoachMarks: readonly string[];
  /**
   * Written when a tour starts or ends. The running tour is read from state.tourId, not from here.
   */
  readonly activeTourId: string | null;
}

/** Window pixels. */
export interface SpotlightRect {
  readonly top: number;
  readonly left: number;
  readonly width: number;
  readonly height: number;
}

type ProgressMap = Readonly<Record<string, TourProgress>>;

const PROGRESS_KEY = 'orvane:tour:progress.v1';
const PREFERENCES_KEY = 'orvane:tour:preferences.v1';

/**
 * Fills the gaps in stored preferences and is what a reset writes back.
 */
const defaultPreferences: TourPreferences = {
  welcomeDismissed: false,
  dontShowWelcomeOnLaunch: false,
  contextualCoachMarksEnabled: true,
  dismissedCoachMarks: [],
  activeTourId: null,
};

/** All that the guided tours know. It never navigates and never touches the page. */
@Service()
export class TourStore {
  private readonly providers = inject(ProviderStore);
  private readonly stores = inject(DOMAIN_STORES);
  /**
   * Object() turns a missing stored value into an empty object. Stored preferences are spread
   * after the defaults, so they win, and a key that an older entry lacks still gets its default.
   */
  private readonly state = {
    tourId: signal<string | null>(null),
    stepIndex: signal(0),
    spotlight: signal<SpotlightRect | null>(null),
    welcomeOpen: signal(false),
    hubOpen: signal(false),
    progress: signal<ProgressMap>(Object(readStored(PROGRESS_KEY))),
    preferences: signal<TourPreferences>({
      ...defaultPreferences,
      ...Object(readStored(PREFERENCES_KEY)),
    }),
  };

  readonly definitions = signal(tours).asReadonly();
  readonly activeTourId = this.state.tourId.asReadonly();
  readonly activeStepIndex = this.state.stepIndex.asReadonly();
  /** Where the active step's element is; null when it has none. */
  readonly spotlightRect = this.state.spotlight.asReadonly();
  readonly isWelcomeOpen = this.state.welcomeOpen.asReadonly();
  readonly isHubOpen = this.state.hubOpen.asReadonly();
  /** By tour; a tour that was never started has none. */
  readonly progress = this.state.progress.asReadonly();
  readonly preferences = this.state.preferences.asReadonly();

  readonly activeTour = computed(
    () => this.definitions().find(({ id }) => id === this.activeTourId()) ?? null,
  );
  /**
   * Gives the same step object as long as tour and index stay the same. TourStepDriver compares it
   * by identity to notice that the tour moved during a navigation.
   */
  readonly activeStep = computed(() => this.activeTour()?.steps[this.activeStepIndex()] ?? null);
  readonly isTourActive = computed(() => this.activeTour() !== null);
  readonly stepCount = computed(() => this.activeTour()?.steps.length ?? 0);
  readonly isFirstStep = computed(() => this.activeStepIndex() === 0);
  /**
   * Without the check for an active tour, index 0 against a step count of 0 would pass as the last
   * step.
   */
  readonly isLastStep = computed(
    () => this.isTourActive() && this.activeStepIndex() >= this.stepCount() - 1,
  );

  readonly milestones = computed(() =>
    milestonesOf({
      agentConfigured: this.providers.isAgentConfigured(),
      documents: this.stores.knowledge.documents().map(({ index }) => index?.status),
      workflows: this.stores.workflows.workflows().filter(({ id }) => !isBuiltInId(id)).length,
      apps: this.stores.apps.apps().filter(({ id }) => !isBuiltInId(id)).length,
      // Reads the progress signal while the computed runs, so finishing a tour updates the
      // milestones.
      isTourCompleted: (tourId) => this.progress()[tourId]?.status === 'completed',
    }),
  );
  readonly completedMilestoneCount = computed(
    () => this.milestones().filter(({ completed }) => completed).length,
  );
  readonly milestoneProgressPercent = computed(() =>
    Math.round((this.completedMilestoneCount() / this.milestones().length) * 100),
  );
  /**
   * Goes away either by dismissal or once all milestones are done. Only the dismissal is stored;
   * the percentage can fall again, for instance when the user's last app is deleted.
   */
  readonly showsMilestonePanel = computed(
    () =>
      !this.isCoachMarkDismissed('dashboard-getting-started:dismissed') &&
      this.milestoneProgressPercent() < 100,
  );

  /** Starts or resumes a tour at a step; false when there is no such tour. */
  startTour(tourId: string, startIndex = 0): boolean {
    const tour = this.definitions().find(({ id }) => id === tourId);
    if (!tour) return false;
    this.state.welcomeOpen.set(false);
    this.state.hubOpen.set(false);
    this.state.tourId.set(tourId);
    // Clamped, so an index from outside cannot point past the steps: in a tour of five, 99 becomes
    // 4 and -3 becomes 0.
    this.state.stepIndex.set(clamp(startIndex, tour.steps.length));
    // An earlier run keeps its start time and completed steps; the status goes back to in_progress
    // even if the tour had been completed.
    const earlier = this.progress()[tourId];
    this.saveProgress({
      tourId,
      version: tour.version,
      status: 'in_progress',
      currentStepIndex: this.activeStepIndex(),
      completedStepIds: earlier?.completedStepIds ?? [],
      startedAt: earlier?.startedAt ?? now(),
      updatedAt: now(),
      completedAt: null,
    });
    this.savePreferences({ activeTourId: tourId });
    return true;
  }

  /** Marks the step as done and moves on; on the last step it finishes the tour. */
  nextStep(): void {
    // Taken before the index moves, because the id to mark as done is that of the step being left.
    const step = this.activeStep();
    if (!step) return;
    if (this.isLastStep()) {
      this.finishTour();
      return;
    }
    this.state.stepIndex.update((index) => index + 1);
    const progress = this.activeProgress();
    if (!progress) return;
    this.saveProgress({
      ...progress,
      currentStepIndex: this.activeStepIndex(),
      completedStepIds: [...new Set([...progress.completedStepIds, step.id])],
      updatedAt: now(),
    });
  }

  previousStep(): void {
    if (!this.isFirstStep()) this.goToStep(this.activeStepIndex() - 1);
  }

  /**
   * Moves without marking any step as done, unlike nextStep.
   */
  goToStep(index: number): void {
    if (!this.isTourActive()) return;
    this.state.stepIndex.set(clamp(index, this.stepCount()));
    const progress = this.activeProgress();
    if (!progress) return;
    this.saveProgress({
      ...progress,
      currentStepIndex: this.activeStepIndex(),
      updatedAt: now(),
    });
  }

  /**
   * Keeps currentStepIndex, so the record shows where the user stopped. The record must be saved
   * before endTour, which clears the id that activeProgress looks it up by.
   */
  skipTour(): void {
    if (!this.isTourActive()) return;
    const progress = this.activeProgress();
    if (progress) this.saveProgress({ ...progress, status: 'skipped', updatedAt: now() });
    this.endTour();
  }

  /**
   * Marks every step as done, including those never shown, and works from any step.
   */
  finishTour(): void {
    const tour = this.activeTour();
    if (!tour) return;
    this.saveProgress({
      tourId: tour.id,
      version: tour.version,
      status: 'completed',
      currentStepIndex: tour.steps.length - 1,
      completedStepIds: tour.steps.map(({ id }) => id),
      startedAt: this.activeProgress()?.startedAt ?? now(),
      updatedAt: now(),
      completedAt: now(),
    });
    this.endTour();
  }

  /**
   * Null hides no step; it only says that there is no element to point at.
   */
  setSpotlightRect(rect: SpotlightRect | null): void {
    this.state.spotlight.set(rect);
  }

  openWelcome(): void {
    this.state.welcomeOpen.set(true);
  }

  /**
   * Remembers that the user closed the dialog. startTour also closes it, but leaves
   * welcomeDismissed as it was.
   */
  closeWelcome(): void {
    this.state.welcomeOpen.set(false);
    this.savePreferences({ welcomeDismissed: true });
  }

  setDontShowWelcomeOnLaunch(dontShowWelcomeOnLaunch: boolean): void {
    this.savePreferences({ dontShowWelcomeOnLaunch });
  }

  openHub(): void {
    this.state.hubOpen.set(true);
  }

  closeHub(): void {
    this.state.hubOpen.set(false);
  }

  isCoachMarkDismissed(key: string): boolean {
    return this.preferences().dismissedCoachMarks.includes(key);
  }

  dismissCoachMark(key: string): void {
    this.setCoachMarkDismissed(key, true);
  }

  setCoachMarkDismissed(key: string, dismissed: boolean): void {
    // Nothing to change means no write to storage and no new array for readers of the signal.
    if (this.isCoachMarkDismissed(key) === dismissed) return;
    const others = this.preferences().dismissedCoachMarks.filter((other) => other !== key);
    this.savePreferences({ dismissedCoachMarks: dismissed ? [...others, key] : others });
  }

  /** Forgets all progress and preferences. Open dialogs stay open. */
  resetAllProgress(): void {
    keep(PROGRESS_KEY, this.state.progress, {});
    keep(PREFERENCES_KEY, this.state.preferences, defaultPreferences);
    // The step index may stay as it is: without a tour there is no active step, and startTour sets
    // the index anew.
    this.state.tourId.set(null);
    this.state.spotlight.set(null);
  }

  private activeProgress(): TourProgress | undefined {
    return this.progress()[this.activeTourId() ?? ''];
  }

  /**
   * Clearing the id makes activeTour and activeStep null, which also makes TourStepDriver stop its
   * target.
   */
  private endTour(): void {
    this.state.tourId.set(null);
    this.state.spotlight.set(null);
    this.savePreferences({ activeTourId: null });
  }

  /**
   * Copies the map, since a signal given the same object again would not notify its readers.
   */
  private saveProgress(record: TourProgress): void {
    keep(PROGRESS_KEY, this.state.progress, { ...this.progress(), [record.tourId]: record });
  }

  private savePreferences(change: Partial<TourPreferences>): void {
    keep(PREFERENCES_KEY, this.state.preferences, { ...this.preferences(), ...change });
  }
}

/**
 * Sets the signal first, so the running app has the new value before storage is written.
 */
function keep<Value>(key: string, target: WritableSignal<Value>, value: Value): void {
  target.set(value);
  writeStored(key, value);
}

/**
 * Needs a count of at least 1, as the upper bound is count - 1.
 */
const clamp = (index: number, count: number) => Math.min(Math.max(index, 0), count - 1);
const now = () => new Date().toISOString();
