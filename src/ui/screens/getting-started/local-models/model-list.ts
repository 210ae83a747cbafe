/*
 * Joins the state of the list to its cards and keeps the keyboard focus in a sensible place while
 * they change. Search, category and opened groups live in the injected view, not here. An effect
 * watches what can replace or move a card and holds the focus there, and `expand` moves the focus
 * on to newly revealed cards. Both fall back on a card's actions element, since single buttons may
 * vanish.
 */
import {
  Component,
  ElementRef,
  Injector,
  afterNextRender,
  effect,
  inject,
  input,
  output,
  viewChild,
} from '@angular/core';

import type { ModelClassifications } from '#shared/records/provider';
import { counted } from '#shared/text/counted';

import { IconComponent } from '../../../kit/icon/icon';
import { SearchFieldComponent } from '../../../kit/small/search-field';
import { TabDirective, TabsDirective } from '../../../kit/tabs/tabs';
import { holdFocus } from './held-focus';
import { ModelActions } from './model-actions';
import { ModelCardComponent } from './model-card';
import type { ModelGroup } from './model-groups';
import { ModelListView } from './model-list-view';
import { ModelMeasurements } from './model-measurements';
import { ModelPulls } from './model-pulls';

/** The models that the runtime has or could have, by what they are good for. */
@Component({
  selector: 'qx-model-list',
  imports: [IconComponent, ModelCardComponent, SearchFieldComponent, TabDirective, TabsDirective],
  templateUrl: './model-list.html',
  styleUrl: './model-list.css',
})
export class ModelListComponent {
  protected readonly counted = counted;
  protected readonly view = inject(ModelListView);
  protected readonly actions = inject(ModelActions);
  protected readonly pulls = inject(ModelPulls);
  private readonly measurements = inject(ModelMeasurements);
  private readonly injector = inject(Injector);
  private readonly element: HTMLElement = inject(ElementRef).nativeElement;
  private readonly searchField = viewChild.required(SearchFieldComponent);

  readonly classifications = input<ModelClassifications | null>(null);
  readonly classify = output<string>();

  constructor() {
    // The buttons of a card come and go, and the card moves once its model is installed.
    effect(() => {
      // These three are called only to be tracked: the effect runs again when the groups, the busy
      // state or the measuring queue change.
      this.view.groups();
      this.pulls.isBusy();
      this.measurements.queue();
      // Only the card that has the focus matters. The check with `contains` leaves out cards in
      // another list on the same page.
      const card = document.activeElement?.closest('qx-model-card');
      if (card && this.element.contains(card)) holdFocus(card, actionsOf(card), this.injector);
    });
  }

  protected clearSearch(): void {
    this.searchField().clear();
  }

  /** The button goes. The focus moves on to the first model that it has brought. */
  protected expand({ category, visible }: ModelGroup, { currentTarget }: Event): void {
    // Found before the group opens, because the button can no longer lead to its section once it
    // has been removed.
    const section = currentTarget instanceof Element ? currentTarget.closest('section') : null;
    this.view.expand(category);
    const focusNext = () => {
      // `visible` is still the list from before the opening, so its length is the index of the
      // first new card. With 9 shown before, index 9 is the tenth card.
      const next = section?.querySelectorAll('qx-model-card')[visible.length];
      if (next) actionsOf(next)?.focus({ preventScroll: true });
    };
    // The new cards exist only after the next render. The injector is passed because an event
    // handler runs outside Angular's injection context.
    afterNextRender({ read: focusNext }, { injector: this.injector });
  }
}

/**
 * Null when a card has no such element; `expand` then leaves the focus alone.
 */
const actionsOf = (card: Element): HTMLElement | null => card.querySelector('.actions');
