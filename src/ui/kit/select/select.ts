/*
 * Lets the user choose one value from a list in a floating panel, by pointer, arrow keys, typed
 * letters or search, and hands it to Angular forms through the base directive. Options are
 * numbered once by their place in the full list, and the active position, the element ids and the
 * filtered items all use that number. Opening sets the active option, opens the panel, then
 * scrolls and moves the focus. The query is cleared on closing, so each opening starts from the
 * full list.
 */
import {
  Component,
  type ElementRef,
  Injector,
  afterNextRender,
  computed,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';
import { NG_VALUE_ACCESSOR } from '@angular/forms';

import { IconComponent } from '../icon/icon';
import { IconButtonComponent } from '../icon/icon-button';
import { FloatingPanelDirective } from '../menu/floating-panel';
import { nextInTurn } from '../menu/arrow-keys';
import type { PanelPlace } from '../menu/panel-place';
import { FormValueDirective } from './form-value';
import { OptionListComponent } from './option-list';
import { normalise, searchTextOf } from './option-runs';
import { panelPlacement } from './panel-placement';
import type { SelectOption } from './select-option';

/**
 * Shared by all selects on the page, so that the element ids of two of them never collide.
 */
let instances = 0;

/** Who waits longer begins another word. */
const TYPING_PAUSE_MS = 800;

/**
 * Named keys such as "Enter" are longer than one character and fail the pattern, and so does the
 * space, which opens or picks instead. Shift is allowed, for capitals.
 */
const isLetter = ({ key, altKey, ctrlKey, metaKey }: KeyboardEvent) =>
  /^\S$/u.test(key) && !altKey && !ctrlKey && !metaKey;

/** Chooses one value from a list that can be searched. */
@Component({
  selector: 'qx-select',
  imports: [FloatingPanelDirective, IconButtonComponent, IconComponent, OptionListComponent],
  templateUrl: './select.html',
  styleUrls: ['./field-trigger.css', './select.css'],
  providers: [{ provide: NG_VALUE_ACCESSOR, useExisting: SelectComponent, multi: true }],
})
export class SelectComponent<Value = unknown> extends FormValueDirective<Value | null> {
  protected readonly none = null;
  readonly options = input<readonly SelectOption<Value>[] | null>();
  readonly placeholder = input('Select...');
  readonly searchPlaceholder = input('Search options...');
  readonly searchable = input(true);
  readonly ariaLabel = input('');
  /** The id of an element that names the control. */
  readonly ariaLabelledBy = input('');

  private readonly injector = inject(Injector);
  private readonly panel = viewChild.required(FloatingPanelDirective);
  private readonly search = viewChild<ElementRef<HTMLInputElement>>('search');
  private readonly list = viewChild<OptionListComponent<Value>>(OptionListComponent);

  /**
   * The letters typed so far and the time of the last one, for choosing without a search field.
   */
  private typed = { text: '', at: 0 };
  protected readonly instanceId = `qx-select-${++instances}`;
  protected readonly listboxId = `${this.instanceId}-listbox`;
  protected readonly open = computed(() => this.panel().isOpen());
  protected readonly query = signal('');
  /** A position in the full list, or -1. */
  protected readonly activeIndex = signal(-1);
  protected readonly activeDescendantId = computed(() =>
    this.open() && this.activeIndex() >= 0
      ? `${this.instanceId}-option-${this.activeIndex()}`
      : null,
  );

  /**
   * Numbered before any filtering, so a search never shifts a position. Missing options count as
   * an empty list.
   */
  private readonly listed = computed(() =>
    (this.options() ?? []).map((option, index) => ({ option, index })),
  );
  /**
   * Kept apart from the filter, so the texts are folded again when the options change and not at
   * each letter of a query.
   */
  private readonly searchTexts = computed(() =>
    this.listed().map(({ option }) => searchTextOf(option)),
  );
  protected readonly visibleItems = computed(() => {
    const query = normalise(this.query());
    if (!query) return this.listed();
    return this.listed().filter(({ index }) => this.searchTexts()[index]?.includes(query));
  });
  /**
   * Looks in the full list, so a search doesn't affect it. It is undefined when no option has the
   * current value.
   */
  protected readonly selectedLabel = computed(
    () => this.listed().find(({ option }) => this.isSelected(option))?.option.label,
  );
  protected readonly emptyMessage = computed(() =>
    this.listed().length === 0 ? 'No options' : 'No matches found',
  );
  /** In characters. The panel keeps its width while it is searched. */
  protected readonly longestText = computed(() =>
    this.listed().reduce(
      (longest, { option }) => Math.max(longest, option.label.length + (option.hint?.length ?? 0)),
      0,
    ),
  );

  /**
   * An arrow function in a field keeps its `this` when it is handed on as a value.
   */
  protected readonly place = (trigger: DOMRect): PanelPlace => ({
    ...panelPlacement(trigger, window.innerHeight),
    minWidth: Math.round(trigger.width),
  });

  toggle(): void {
    if (this.open()) this.close();
    else this.openPanel();
  }

  /**
   * The active option is chosen before the panel opens, so that the list can start at it. The
   * focus moves last; without a search field it stays on the trigger, whose key handler then does
   * the work.
   */
  openPanel(): void {
    if (this.isDisabled() || this.open()) return;
    this.setActiveToSelectedOrFirst();
    this.panel().open();
    this.showActive('middle');
    this.search()?.nativeElement.focus({ preventScroll: true });
  }

  close(): void {
    this.panel().close();
  }

  /**
   * The panel can also close without a call to `close()`, by Escape for instance, so the clean-up
   * stands here. An old query would otherwise still filter the next opening.
   */
  protected onClosed(): void {
    this.query.set('');
    this.reportTouched();
  }

  /**
   * The value is set before closing, which reports the control as touched. The focus then returns
   * to the trigger, because the search field goes away with the panel.
   */
  protected pick(option: SelectOption<Value>): void {
    if (option.disabled) return;
    this.choose(option.value);
    this.close();
    this.panel().focusTrigger();
  }

  protected clearSearch(event: Event): void {
    event.stopPropagation();
    // Must come before the active option is chosen, which looks among the visible items alone.
    this.query.set('');
    this.setActiveToSelectedOrFirst();
    this.showActive('middle');
    this.search()?.nativeElement.focus();
  }

  protected onSearchInput(text: string): void {
    this.query.set(text);
    // The first enabled match becomes active, so Enter picks it at once. It is -1 when nothing
    // matches, and Enter then does nothing.
    this.activeIndex.set(this.enabledIndexes()[0] ?? -1);
    this.list()?.scrollTo(0);
  }

  protected onTriggerKey(event: KeyboardEvent): void {
    // While the panel is open, the space bar picks like Enter. Letters pass through this branch
    // without effect and are handled by the last check.
    if (this.open()) {
      if (event.key === ' ') this.pickActive(event);
      else this.onSearchKey(event);
    } else if (event.ctrlKey || event.metaKey) {
      // Ctrl+Enter sends the form around it.
    } else if (['ArrowDown', 'ArrowUp', 'Enter', ' '].includes(event.key)) {
      // Otherwise the browser would also click the button on Enter or space and toggle the panel
      // again.
      event.preventDefault();
      this.openPanel();
    } else if (isLetter(event) && this.searchable()) {
      // The letter goes into the search, which has the focus then.
      this.openPanel();
    }
    if (isLetter(event) && !this.searchable()) this.goToTyped(event);
  }

  /** To the option that begins with the letters that were typed one after the other. */
  private goToTyped({ key, timeStamp }: KeyboardEvent): void {
    // The pause counts from the last letter, not the first: letters at 1000 and 1500 ms form one
    // word, and one at 2300 ms begins another, as 800 is not below the limit.
    const isNext = timeStamp - this.typed.at < TYPING_PAUSE_MS;
    this.typed = { text: (isNext ? this.typed.text : '') + key, at: timeStamp };
    // Opening resets the active option to the chosen one, so it has to happen before the search
    // result is set. If nothing is found, that option stays active.
    this.openPanel();
    const text = normalise(this.typed.text);
    const found = this.listed().find(
      ({ option }) => !option.disabled && normalise(option.label).startsWith(text),
    );
    if (!found) return;
    this.activeIndex.set(found.index);
    this.showActive();
  }

  /** Escape and Tab belong to the panel. */
  protected onSearchKey(event: KeyboardEvent): void {
    // During composition, Enter and the arrows belong to the input method and must not pick or
    // move.
    if (event.isComposing) return;
    if (event.key === 'ArrowDown') this.moveActive(event, 1);
    if (event.key === 'ArrowUp') this.moveActive(event, -1);
    if (event.key === 'Enter') this.pickActive(event);
  }

  /**
   * Steps through the enabled options in view. The default is prevented so that the caret in the
   * search field stays where it is.
   */
  private moveActive(event: Event, step: 1 | -1): void {
    event.preventDefault();
    this.activeIndex.set(nextInTurn(this.enabledIndexes(), this.activeIndex(), step) ?? -1);
    this.showActive();
  }

  /** Once the list has the options and the position of this moment. */
  private showActive(at?: 'middle'): void {
    // Key and click handlers run outside an injection context, hence the explicit injector. The
    // list may be gone by the time this runs.
    afterNextRender(() => this.list()?.showActive(at), { injector: this.injector });
  }

  private pickActive(event: Event): void {
    // Prevented even when nothing is active, so that Enter in the open panel doesn't submit a
    // surrounding form.
    event.preventDefault();
    const active = this.visibleItems().find(({ index }) => index === this.activeIndex());
    if (active) this.pick(active.option);
  }

  /**
   * If the chosen option is disabled or filtered out, the first enabled one in view is taken, and
   * -1 if there is none.
   */
  private setActiveToSelectedOrFirst(): void {
    const enabled = this.enabledIndexes();
    const selected = enabled.find((index) => {
      const option = this.listed()[index]?.option;
      return option && this.isSelected(option);
    });
    this.activeIndex.set(selected ?? enabled[0] ?? -1);
  }

  /**
   * Gives positions in the full list, not in the filtered one, so they can be used to index
   * `listed` directly.
   */
  private enabledIndexes(): number[] {
    return this.visibleItems()
      .filter(({ option }) => !option.disabled)
      .map(({ index }) => index);
  }

  private isSelected(option: SelectOption<Value>): boolean {
    return option.value === this.current();
  }
}
