/*
 * Lets a form hold a day as ISO text while the user picks it from a month grid in a floating
 * panel. The chosen text lives in the base class; the month in view is a separate signal, from
 * which the grid and its title are computed. Opening or a write from the form moves the view to
 * the chosen day's month, while paging moves the view alone. The ways to choose, including today
 * and none, meet in selectDay(), which stores the text, closes the panel and returns the focus.
 */
import { Component, booleanAttribute, computed, input, signal, viewChild } from '@angular/core';
import { NG_VALUE_ACCESSOR } from '@angular/forms';

import { IconComponent } from '../icon/icon';
import { IconButtonComponent } from '../icon/icon-button';
import { FloatingPanelDirective } from '../menu/floating-panel';
import { type PanelPlace, positionsAt } from '../menu/panel-place';
import { FormValueDirective } from '../select/form-value';
import {
  type CalendarDay,
  calendarDays,
  localIsoDate,
  monthOf,
  parseLocalDate,
  shiftedMonth,
} from './calendar';

/**
 * An undefined locale means the runtime's own, so the wording and order of the parts vary between
 * users, while the stored value doesn't.
 */
const dayText = new Intl.DateTimeFormat(undefined, {
  year: 'numeric',
  month: 'short',
  day: 'numeric',
});
const monthText = new Intl.DateTimeFormat(undefined, { year: 'numeric', month: 'long' });
const fullDayText = new Intl.DateTimeFormat(undefined, {
  weekday: 'long',
  year: 'numeric',
  month: 'long',
  day: 'numeric',
});

const positions = positionsAt(4, ['below-start', 'above-start', 'below-end', 'above-end']);

/** Chooses a day of the user's own calendar: "YYYY-MM-DD", or an empty text for none. */
@Component({
  selector: 'qx-date-picker',
  imports: [FloatingPanelDirective, IconButtonComponent, IconComponent],
  templateUrl: './date-picker.html',
  styleUrls: ['../select/field-trigger.css', './date-picker.css'],
  providers: [{ provide: NG_VALUE_ACCESSOR, useExisting: DatePickerComponent, multi: true }],
})
export class DatePickerComponent extends FormValueDirective<string> {
  protected readonly none = '';
  readonly placeholder = input('Select date');
  /** For a picker that stands in no label. */
  readonly ariaLabel = input('');
  /** Beside a field in which the day is typed. */
  readonly iconOnly = input(false, { transform: booleanAttribute });

  private readonly panel = viewChild.required(FloatingPanelDirective);
  protected readonly open = computed(() => this.panel().isOpen());
  protected readonly place = (): PanelPlace => ({ positions });

  private readonly view = signal(monthOf(new Date()));
  /**
   * Empty until the panel first opens, then read from the clock at each opening, so a picker left
   * standing past midnight doesn't keep yesterday.
   */
  protected readonly today = signal('');
  protected readonly weekdays = ['Su', 'Mo', 'Tu', 'We', 'Th', 'Fr', 'Sa'];
  protected readonly days = computed(() => calendarDays(this.view()));
  protected readonly title = computed(() => {
    const { year, month } = this.view();
    return monthText.format(new Date(year, month, 1));
  });
  protected readonly display = computed(() => formatted(this.current(), dayText));

  protected dayLabel({ iso }: CalendarDay): string {
    return formatted(iso, fullDayText);
  }

  /**
   * The base class has to take the value first, because showChosenMonth() reads it back through
   * current().
   */
  override writeValue(value: string | null | undefined): void {
    super.writeValue(value);
    this.showChosenMonth();
  }

  toggle(): void {
    if (this.open()) this.close();
    else this.openPanel();
  }

  openPanel(): void {
    // Toggling and the keys both open through here, so this one check covers them.
    if (this.isDisabled()) return;
    this.today.set(localIsoDate(new Date()));
    this.showChosenMonth();
    this.panel().open();
  }

  close(): void {
    this.panel().close();
  }

  protected shiftMonth(step: 1 | -1): void {
    this.view.update((month) => shiftedMonth(month, step));
  }

  protected selectDay(iso: string): void {
    this.choose(iso);
    this.close();
    this.panel().focusTrigger();
  }

  protected selectToday(): void {
    this.selectDay(localIsoDate(new Date()));
  }

  protected clear(): void {
    this.selectDay('');
  }

  protected onTriggerKey(event: KeyboardEvent): void {
    // With the panel open, keys are left to whatever else handles them.
    if (this.open() || !['ArrowDown', 'Enter', ' '].includes(event.key)) return;
    // Otherwise the browser's own response to the key, such as scrolling or clicking a focused
    // button, would come on top of the opening.
    event.preventDefault();
    this.openPanel();
  }

  private showChosenMonth(): void {
    // An empty or unreadable text leaves the view alone: after paging from January to December and
    // clearing, December stays.
    const chosen = parseLocalDate(this.current());
    if (chosen) this.view.set(monthOf(chosen));
  }
}

/** A text that names no day stays as it is. */
function formatted(iso: string, format: Intl.DateTimeFormat): string {
  const date = parseLocalDate(iso);
  return date ? format.format(date) : iso;
}
