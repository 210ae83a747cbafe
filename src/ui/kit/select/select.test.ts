/*
 * Drives the select through a real reactive form, from the outside: keys, clicks and input events
 * go in, and the drawn options, the focus and the state of the form control come out. Each test
 * calls the draw helper first, which builds a small host component and returns functions to act on
 * it and read from it. The readers query the document anew at each call, so they show the state of
 * that moment.
 */
import { Component, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { FormControl, ReactiveFormsModule } from '@angular/forms';

import { windowProviders } from '../../shell/window-providers';
import { SelectComponent } from './select';
import type { SelectOption } from './select-option';

/**
 * The disabled entry sits between two enabled ones, so that moving by arrow key has something to
 * skip. The accent in one label serves the search test.
 */
const drinks: SelectOption<string>[] = [
  { value: 'esp', label: 'Espresso', group: 'Hot' },
  { value: 'old', label: 'Sold out', group: 'Hot', disabled: true },
  { value: 'caf', label: 'Café', group: 'Hot' },
  { value: 'ice', label: 'Iced tea', group: 'Cold' },
];

/**
 * The options and the search flag are signals, so a test can change them after the first drawing
 * and wait for the fixture to settle.
 */
@Component({
  imports: [ReactiveFormsModule, SelectComponent],
  template: `<qx-select
    [formControl]="control"
    [options]="options()"
    [searchable]="searchable()"
  />`,
})
class DrinkFormComponent {
  readonly control = new FormControl<string | number | null>('caf');
  readonly options = signal<readonly SelectOption<string | number>[]>(drinks);
  readonly searchable = signal(true);
}

async function draw() {
  TestBed.configureTestingModule({ providers: windowProviders });
  const fixture = TestBed.createComponent(DrinkFormComponent);
  await fixture.whenStable();
  const trigger = (fixture.nativeElement as HTMLElement).querySelector('button')!;
  // Looks through the whole document, so it finds the options wherever the panel places them.
  const shown = () => [...document.querySelectorAll('[role=option]')];
  return {
    fixture,
    form: fixture.componentInstance,
    trigger,
    labels: () => shown().map((option) => option.textContent.trim()),
    active: () => document.querySelector('[role=option].is-active')?.textContent.trim(),
    // Sends the key to whatever has the focus, as a keyboard would. A test therefore focuses the
    // trigger first; once the panel is open, the same call reaches the search field.
    press: async (key: string, modifiers: KeyboardEventInit = {}) => {
      const init = { key, bubbles: true, cancelable: true, ...modifiers };
      const event = new KeyboardEvent('keydown', init);
      (document.activeElement ?? trigger).dispatchEvent(event);
      await fixture.whenStable();
    },
    // Setting the value by script fires no event, so the input event is sent by hand.
    search: async (text: string) => {
      const field = document.querySelector<HTMLInputElement>('input[role=combobox]')!;
      field.value = text;
      field.dispatchEvent(new Event('input'));
      await fixture.whenStable();
    },
  };
}

describe('qx-select', () => {
  it('is used by keyboard alone', async () => {
    const { form, trigger, press, active } = await draw();
    expect(trigger.textContent.trim()).toBe('Café');
    trigger.focus();
    // The form around it takes this as its own.
    await press('Enter', { ctrlKey: true });
    expect(active()).toBeUndefined();
    await press('ArrowDown');
    expect(document.activeElement?.getAttribute('aria-label')).toBe('Search options');
    expect(active()).toBe('Café');
    // Café is at position 2 and the disabled entry at 1, so one step up lands on position 0. The
    // next step wraps round to the last option, at 3.
    await press('ArrowUp');
    expect(active()).toBe('Espresso');
    await press('ArrowUp');
    expect(active()).toBe('Iced tea');
    await press('Enter');
    expect(form.control.value).toBe('ice');
    expect(document.activeElement).toBe(trigger);
    expect(trigger.textContent.trim()).toBe('Iced tea');
  });

  it('goes to what is typed where there is no search', async () => {
    const { form, fixture, trigger, press } = await draw();
    form.searchable.set(false);
    await fixture.whenStable();
    trigger.focus();
    // There is no search field to take the focus, so all three keys reach the trigger: "I" opens
    // the panel and finds the option, "c" extends the word, and Enter picks.
    for (const key of ['I', 'c', 'Enter']) await press(key);
    expect(form.control.value).toBe('ice');
  });

  it('finds options by label, value and group, without regard to accents', async () => {
    const { trigger, labels, search, press, form } = await draw();
    trigger.click();
    // Ids are built from the position in the full list, so filtering must not change the id of an
    // option that stays.
    const idOf = (label: string) =>
      [...document.querySelectorAll('[role=option]')].find((option) =>
        option.textContent.includes(label),
      )?.id;
    const id = idOf('Iced tea');
    // "cold" matches by group alone. "hot" also finds the disabled entry, which a search keeps in
    // view.
    for (const [text, found] of [
      [' CAFE ', ['Café']],
      ['cold', ['Iced tea']],
      ['esp', ['Espresso']],
      ['hot', ['Espresso', 'Sold out', 'Café']],
      ['ice', ['Iced tea']],
    ] as const) {
      await search(text);
      expect(labels()).toEqual(found);
    }
    expect(idOf('Iced tea')).toBe(id);
    await search('wine');
    expect(document.querySelector('[role=status]')?.textContent).toBe('No matches found');
    // With no match there is no active option, so Enter leaves the value as it was.
    await press('Enter');
    expect(form.control.value).toBe('caf');
  });

  // These callbacks are built before any fixture exists, so they use the plain key helper at the
  // end and get the trigger passed in.
  it.each([
    ['Escape', (trigger: HTMLElement) => press(trigger, 'Escape')],
    ['Tab', (trigger: HTMLElement) => press(trigger, 'Tab')],
    [
      'a click beside it',
      () => document.querySelector<HTMLElement>('.qx-overlay-backdrop')?.click(),
    ],
    ['a press elsewhere', () => document.body.dispatchEvent(new Event('pointerdown'))],
    ['a new size of the window', () => window.dispatchEvent(new Event('resize'))],
    ['a second click', (trigger: HTMLElement) => trigger.click()],
  ])('closes by %s, and tells the form that it was touched', async (_, close) => {
    const { form, trigger, labels } = await draw();
    trigger.click();
    expect(labels()).toHaveLength(4);
    expect(form.control.touched).toBe(false);
    // Nothing is awaited here: the options must be gone as soon as the call returns. Closing
    // without a choice marks the control as touched but not as dirty.
    close(trigger);
    expect(labels()).toHaveLength(0);
    expect(form.control.touched).toBe(true);
    expect(form.control.dirty).toBe(false);
  });

  it('cannot be opened while the form disables it', async () => {
    const { fixture, form, trigger, labels } = await draw();
    form.control.disable();
    await fixture.whenStable();
    expect(trigger.disabled).toBe(true);
    trigger.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter' }));
    expect(labels()).toHaveLength(0);
  });

  it('draws only the part of a long list that can be seen', async () => {
    const { fixture, form, trigger, labels, active } = await draw();
    form.options.set(
      Array.from({ length: 5000 }, (_, value) => ({ value, label: `Row ${value}` })),
    );
    form.control.setValue(2500);
    await fixture.whenStable();
    trigger.click();
    // The scroll to the active option happens after a render, so its row is there only once the
    // fixture has settled again. At most 60 rows are drawn around the scroll position, which keeps
    // the count below 100.
    await fixture.whenStable();
    expect(active()).toBe('Row 2500');
    expect(labels().length).toBeLessThan(100);
  });
});

function press(target: HTMLElement, key: string): void {
  target.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
}
