/*
 * Drives the date picker as a user would, through a reactive form: it clicks the trigger and the
 * buttons of the panel, then reads the form control, the trigger's text and the panel's title. A
 * small host component holds the control, which starts at January 31, 2026. draw() hands out that
 * control with helpers that wait for the fixture to settle after a click, so the expectations read
 * what has been rendered.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormControl, ReactiveFormsModule } from '@angular/forms';

import { windowProviders } from '../../shell/window-providers';
import { localIsoDate } from './calendar';
import { DatePickerComponent } from './date-picker';

@Component({
  imports: [DatePickerComponent, ReactiveFormsModule],
  template: `<qx-date-picker [formControl]="day" />`,
})
class DayFormComponent {
  readonly day = new FormControl<string | null>('2026-01-31');
}

async function draw() {
  TestBed.configureTestingModule({ providers: windowProviders });
  const fixture = TestBed.createComponent(DayFormComponent);
  await fixture.whenStable();
  const trigger = (fixture.nativeElement as HTMLElement).querySelector('button')!;
  // Looks through the whole document at the time of the click, by label or by text. A name that
  // fits no button clicks nothing, which only the later expectations reveal.
  const button = (name: string) =>
    [...document.querySelectorAll<HTMLElement>('[role=dialog] button')].find(
      (each) => each.getAttribute('aria-label') === name || each.textContent.trim() === name,
    );
  return {
    day: fixture.componentInstance.day,
    trigger,
    title: () => document.querySelector('[role=dialog] strong')?.textContent,
    click: async (target: string | HTMLElement) => {
      (typeof target === 'string' ? button(target) : target)?.click();
      await fixture.whenStable();
    },
  };
}

describe('qx-date-picker', () => {
  it('chooses a day, of a neighbouring month too', async () => {
    const { day, trigger, title, click } = await draw();
    expect(trigger.textContent.trim()).toBe('Jan 31, 2026');
    await click(trigger);
    expect(title()).toBe('January 2026');
    // January 2026 begins on a Thursday, so its grid runs from December 28 to February 7 and
    // offers this day too.
    await click('Sunday, February 1, 2026');
    expect([day.value, day.touched]).toEqual(['2026-02-01', true]);
    expect(document.activeElement).toBe(trigger);
    await click(trigger);
    expect(title()).toBe('February 2026');
  });

  it('clears the day, and keeps the month in view', async () => {
    const { day, trigger, title, click } = await draw();
    await click(trigger);
    await click('Previous month');
    // Clearing chooses an empty text, from which no month can be read. So the view stays at
    // December 2025, one step back from January, when the panel opens again.
    await click('Clear');
    expect(day.value).toBe('');
    expect(trigger.textContent.trim()).toBe('Select date');
    await click(trigger);
    expect(title()).toBe('December 2025');
    await click('Today');
    expect(day.value).toBe(localIsoDate(new Date()));
  });

  it('takes nothing for no day, and shows a text that names none as it is', async () => {
    const { day, trigger, click } = await draw();
    day.setValue(null);
    await click(trigger);
    expect(trigger.textContent.trim()).toBe('Select date');
    // A single part without dashes gives no month or day, so the text comes back unformatted.
    day.setValue('next week');
    await click(trigger);
    expect(trigger.textContent.trim()).toBe('next week');
  });
});
