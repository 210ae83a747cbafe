/*
 * Runs the time picker inside a template-driven form and compares the stored 24-hour text with the
 * 12-hour text on the trigger. open() sets a starting time and opens the panel; pick() then clicks
 * buttons by their text, one after another. The two tables separate choices in the columns, which
 * leave the panel open, from a preset and Clear, which close it.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormsModule } from '@angular/forms';

import { TimePickerComponent } from './time-picker';

@Component({
  imports: [FormsModule, TimePickerComponent],
  template: `<qx-time-picker [(ngModel)]="time" />`,
})
class FormComponent {
  readonly time = signal('');
}

async function open(time: string) {
  const fixture = TestBed.createComponent(FormComponent);
  // Puts the fixture into the page and drops what an earlier case left in the body, since the
  // panel is looked up in the whole document.
  document.body.replaceChildren(fixture.nativeElement);
  fixture.componentInstance.time.set(time);
  // ngModel hands its value on asynchronously, so the picker has the starting time only after this
  // wait.
  await fixture.whenStable();
  const trigger: HTMLElement = fixture.nativeElement.querySelector('button');
  trigger.click();
  await fixture.whenStable();
  return {
    time: fixture.componentInstance.time,
    trigger: () => trigger.textContent.trim(),
    isOpen: () => document.querySelector('.qx-time-popover') !== null,
    async pick(...labels: string[]) {
      for (const label of labels) {
        const buttons = document.querySelectorAll<HTMLElement>('.qx-time-popover button');
        [...buttons].find((button) => button.textContent.trim() === label)?.click();
        await fixture.whenStable();
      }
    },
  };
}

// An empty start counts as 09:00, so "30" gives 09:30. Choosing another hour keeps a minute that
// is no multiple of five: 13:07 becomes 14:07.
it.each([
  ['', ['30'], '09:30', '09:30 AM'],
  ['09:00', ['12', 'PM'], '12:00', '12:00 PM'],
  ['09:15', ['12'], '00:15', '12:15 AM'],
  ['13:07', ['02'], '14:07', '02:07 PM'],
  ['abc', ['PM'], '21:00', '09:00 PM'],
])('makes of "%s" and %o the time %s', async (before, labels, after, shown) => {
  const picker = await open(before);
  await picker.pick(...labels);
  expect(picker.time()).toBe(after);
  expect(picker.trigger()).toBe(shown);
  expect(picker.isOpen()).toBe(true);
});

it.each([
  ['05:00 PM', '17:00', '05:00 PM'],
  ['Clear', '', 'Select time'],
])('closes with %s', async (label, time, shown) => {
  const picker = await open('10:00');
  await picker.pick(label);
  expect([picker.time(), picker.trigger(), picker.isOpen()]).toEqual([time, shown, false]);
});
