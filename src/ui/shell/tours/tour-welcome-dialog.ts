/*
 * Greets a new user with a choice of goals, a default tour or no tour at all. The three ways out
 * all pass through leave, which stores the checkbox and marks the welcome as closed before the
 * dialog goes; only then is a tour started, if one was chosen.
 */
import { DialogRef } from '@angular/cdk/dialog';
import { Component, inject, signal } from '@angular/core';

import { IconComponent } from '../../kit/icon/icon';
import { TourStore } from '../../kit/tour/tour';
import { TourStepDriver } from '../../kit/tour/tour-step-driver';
import { ONBOARDING_GOALS, type OnboardingGoal } from './onboarding-goals';

/** Asks a new user what to do first, and leads there. */
@Component({
  selector: 'qx-tour-welcome-dialog',
  imports: [IconComponent],
  host: { class: 'qx-dialog' },
  templateUrl: './tour-welcome-dialog.html',
  styleUrl: './tour-welcome-dialog.css',
})
export class TourWelcomeDialogComponent {
  private readonly dialog = inject(DialogRef);
  private readonly tours = inject(TourStore);
  private readonly driver = inject(TourStepDriver);

  protected readonly goals = ONBOARDING_GOALS;
  /**
   * A local copy of the stored preference: changes reach the store only when the dialog is left.
   */
  protected readonly dontShowAgain = signal(this.tours.preferences().dontShowWelcomeOnLaunch);

  constructor() {
    this.dialog.keydownEvents.subscribe(({ key }) => {
      // Escape counts as a choice to explore alone, so the checkbox is saved then too.
      if (key === 'Escape') this.exploreMyself();
    });
  }

  protected selectGoal({ tourId }: OnboardingGoal): void {
    this.leave();
    void this.driver.startTour(tourId);
  }

  protected startDefaultTour(): void {
    this.leave();
    void this.driver.startTour('getting-started-overview');
  }

  protected exploreMyself(): void {
    this.leave();
  }

  private leave(): void {
    this.savePreferences();
    this.dialog.close();
  }

  private savePreferences(): void {
    this.tours.setDontShowWelcomeOnLaunch(this.dontShowAgain());
    this.tours.closeWelcome();
  }
}
