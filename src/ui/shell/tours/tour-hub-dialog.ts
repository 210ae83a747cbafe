/*
 * Lets the user search, start, resume and reset the guided tours. The store supplies the tour
 * definitions and the progress, while the dialog keeps its own view state in signals: the search
 * text, the chosen category and whether the reset question is open. The list is computed from
 * those signals, so typing or choosing a category refilters it without a further call. Starting or
 * resuming closes the dialog and then hands over to the step driver.
 */
import { DialogRef } from '@angular/cdk/dialog';
import {
  Component,
  type ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  signal,
  viewChild,
} from '@angular/core';

import { IconComponent } from '../../kit/icon/icon';
import type { IconName } from '../../kit/icon/icons';
import { SearchFieldComponent } from '../../kit/small/search-field';
import { TabDirective, TabsDirective } from '../../kit/tabs/tabs';
import { TourStore } from '../../kit/tour/tour';
import { TourStepDriver } from '../../kit/tour/tour-step-driver';
import type { TourDefinition } from '../../kit/tour/tours';

interface Category {
  /**
   * 'all' is added to the tours' own categories and switches the category filter off.
   */
  readonly id: 'all' | TourDefinition['category'];
  readonly label: string;
  readonly icon: IconName;
}

const CATEGORIES: readonly Category[] = [
  { id: 'all', label: 'All Tours', icon: 'compass' },
  { id: 'essentials', label: 'Essentials', icon: 'sparkles' },
  { id: 'ai', label: 'AI & Knowledge', icon: 'book' },
  { id: 'automation', label: 'Automations', icon: 'workflow' },
  { id: 'extensibility', label: 'Apps & Tools', icon: 'layout' },
  { id: 'projects', label: 'Projects', icon: 'folder' },
];

/** Every guided tour, how far the user is with each, and the way back into it. */
@Component({
  selector: 'qx-tour-hub-dialog',
  imports: [IconComponent, SearchFieldComponent, TabDirective, TabsDirective],
  host: { class: 'qx-dialog' },
  templateUrl: './tour-hub-dialog.html',
  styleUrl: './tour-hub-dialog.css',
})
export class TourHubDialogComponent {
  private readonly dialog = inject(DialogRef);
  private readonly tours = inject(TourStore);
  private readonly driver = inject(TourStepDriver);
  private readonly injector = inject(Injector);
  private readonly resetFocus = viewChild<ElementRef<HTMLElement>>('resetFocus');

  protected readonly categories = CATEGORIES;
  protected readonly query = signal('');
  protected readonly selectedCategory = signal<Category['id']>('all');
  protected readonly confirmingReset = signal(false);

  protected readonly filteredTours = computed(() => {
    const category = this.selectedCategory();
    // An empty search matches every tour, because every string includes the empty one. The
    // category is searched by its id, so " AI " becomes "ai" and finds the tours of category 'ai'
    // as well as any title with "ai" in it.
    const wanted = this.query().trim().toLowerCase();
    return this.tours
      .definitions()
      .filter((tour) => category === 'all' || tour.category === category)
      .filter((tour) =>
        [tour.title, tour.description, tour.category].some((text) =>
          text.toLowerCase().includes(wanted),
        ),
      );
  });

  constructor() {
    // The window's dialog defaults set disableClose, which turns off the CDK's own closing on
    // Escape, so the key is handled here.
    this.dialog.keydownEvents.subscribe(({ key }) => {
      if (key === 'Escape') this.close();
    });
  }

  protected tourStatus(tourId: string) {
    return this.tours.progress()[tourId]?.status ?? 'not_started';
  }

  protected currentStepNumber(tourId: string): number {
    // Steps are stored from zero and shown from one: a stored index of 2 reads as step 3, and a
    // tour without progress as step 1.
    return this.stepIndex(tourId) + 1;
  }

  protected startTour({ id }: TourDefinition): void {
    this.close();
    void this.driver.startTour(id);
  }

  protected resumeTour({ id }: TourDefinition): void {
    this.close();
    void this.driver.startTour(id, this.stepIndex(id));
  }

  protected resetAll(): void {
    this.tours.resetAllProgress();
    this.askForReset(false);
  }

  /** The button that was pressed goes, and the focus must not go with it. */
  protected askForReset(asks: boolean): void {
    this.confirmingReset.set(asks);
    // The new button exists only after the next render, so it is looked up then. The injector is
    // passed because a click handler runs outside an injection context, where afterNextRender
    // would throw.
    afterNextRender(() => this.resetFocus()?.nativeElement.focus(), { injector: this.injector });
  }

  protected close(): void {
    this.dialog.close();
  }

  private stepIndex(tourId: string): number {
    return this.tours.progress()[tourId]?.currentStepIndex ?? 0;
  }
}
