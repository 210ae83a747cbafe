/*
 * Lets a form hold a time as 24-hour text while the user sets hour, minute and AM or PM in
 * separate columns. The three column signals and the stored text are two copies of one time, kept
 * in step by hand: updateValue() writes the columns into the text, and parseToInternal() reads a
 * text into the columns. A choice in a column stores the time at once and leaves the panel open,
 * while a preset, the current time or clearing also closes it.
 */
import {
  Component,
  type ElementRef,
  computed,
  input,
  signal,
  viewChild,
  viewChildren,
} from '@angular/core';
import { NG_VALUE_ACCESSOR } from '@angular/forms';

import { IconComponent } from '../icon/icon';
import { moveFocus } from '../menu/arrow-keys';
import { FloatingPanelDirective } from '../menu/floating-panel';
import { type PanelPlace, positionsAt } from '../menu/panel-place';
import { FormValueDirective } from '../select/form-value';
import { to12h, twoDigits } from './time-of-day';

type Period = 'AM' | 'PM';

const PRESETS = ['08:00', '09:00', '12:00', '13:00', '17:00', '21:00'];
const HOURS = Array.from({ length: 12 }, (_, index) => index + 1);
/**
 * Steps of five, from 0 to 55. The minute signal can still hold another value, such as 7 from
 * "13:07", and keeps it until a minute is chosen.
 */
const MINUTES = Array.from({ length: 12 }, (_, index) => index * 5);
const positions = positionsAt(4, ['below-start', 'above-start', 'below-end']);

/** Chooses a time of day: "17:00", or an empty text for none. */
@Component({
  selector: 'qx-time-picker',
  imports: [FloatingPanelDirective, IconComponent],
  templateUrl: './time-picker.html',
  styleUrls: ['../select/field-trigger.css', './time-picker.css'],
  providers: [{ provide: NG_VALUE_ACCESSOR, useExisting: TimePickerComponent, multi: true }],
})
export class TimePickerComponent extends FormValueDirective<string> {
  protected readonly none = '';
  readonly placeholder = input('Select time');
  readonly ariaLabel = input('Time of day');

  private readonly panel = viewChild.required(FloatingPanelDirective);
  private readonly columns = viewChildren<ElementRef<HTMLElement>>('column');
  protected readonly open = computed(() => this.panel().isOpen());
  protected readonly place = (): PanelPlace => ({ positions });

  protected readonly presets = PRESETS;
  protected readonly periods: readonly Period[] = ['AM', 'PM'];
  protected readonly hours = HOURS;
  protected readonly minutes = MINUTES;
  /**
   * Together with the two signals below this is 09:00 AM, the same time that parseToInternal()
   * takes for an empty text.
   */
  protected readonly hour12 = signal(9);
  protected readonly minute = signal(0);
  protected readonly period = signal<Period>('AM');

  protected readonly display = computed(() => to12h(this.current()));
  protected readonly label = to12h;
  protected readonly twoDigits = twoDigits;
  protected readonly moveFocus = moveFocus;

  override writeValue(value: unknown): void {
    // Anything but a string, such as the null of a form that was reset, becomes the empty text.
    super.writeValue(typeof value === 'string' ? value : '');
    this.parseToInternal(this.current());
  }

  toggle(): void {
    if (this.isDisabled()) return;
    if (this.open()) return this.close();
    // Clearing leaves the columns at the old time, so they are read again from the stored text,
    // where empty means 09:00.
    this.parseToInternal(this.current());
    this.panel().open();
    // The columns show the chosen hour and minute at once.
    queueMicrotask(() => this.columns().forEach(({ nativeElement }) => showChosen(nativeElement)));
  }

  close(): void {
    this.panel().close();
  }

  protected selectHour(hour: number): void {
    this.hour12.set(hour);
    this.updateValue();
  }

  protected selectMinute(minute: number): void {
    this.minute.set(minute);
    this.updateValue();
  }

  protected setPeriod(period: Period): void {
    this.period.set(period);
    this.updateValue();
  }

  protected selectPreset(time: string): void {
    this.choose(time);
    // The columns don't follow the stored text by themselves; without this they would keep the
    // time from before.
    this.parseToInternal(time);
    this.close();
  }

  protected setCurrentTime(): void {
    // Hour and minute come from one reading of the clock. Two readings around 09:59 and 10:00
    // could combine into 09:00.
    const now = new Date();
    this.selectPreset(`${twoDigits(now.getHours())}:${twoDigits(now.getMinutes())}`);
  }

  protected clear(): void {
    this.choose('');
    this.close();
  }

  private updateValue(): void {
    // The remainder turns 12 into 0 before the afternoon adds its 12 hours: 12 AM gives 0, 12 PM
    // gives 12, and 2 PM gives 14.
    const hour = (this.hour12() % 12) + (this.period() === 'PM' ? 12 : 0);
    this.choose(`${twoDigits(hour)}:${twoDigits(this.minute())}`);
  }

  /** Sets the columns. What is no time leaves them as they are. */
  private parseToInternal(text: string): void {
    // A text that doesn't match yields an empty list, so hours falls back to '' and the next line
    // returns before any signal is set.
    const [, hours = '', minutes = '', suffix] =
      /^(\d{1,2}):(\d{2})\s*(AM|PM)?$/i.exec(text.trim() || '09:00') ?? [];
    if (!hours) return;
    const hour = Number(hours);
    // A written AM or PM decides; without one the hour does. So "12:15 AM" is morning, and "17:00"
    // becomes 5 and PM.
    const isAfternoon = suffix ? suffix.toUpperCase() === 'PM' : hour >= 12;
    this.hour12.set(hour % 12 || 12);
    this.minute.set(Number(minutes));
    this.period.set(isAfternoon ? 'PM' : 'AM');
  }
}

function showChosen(column: HTMLElement): void {
  const chosen = column.querySelector<HTMLElement>('[aria-pressed=true]');
  // Centres the chosen button: at offset 300 and 30 high, in a column 200 high, it scrolls to 300
  // - 85 = 215. The browser limits a result outside the scrollable range.
  if (chosen) column.scrollTop = chosen.offsetTop - (column.clientHeight - chosen.offsetHeight) / 2;
}
