/*
 * Tests the areas of the form builder in two ways: through the rendered controls, and by calling
 * the edit and parsing functions directly. For the first, show opens a draft in OpenApp and
 * renders one area; click and type then act on controls found by their visible or accessible name
 * and wait until the fixture is stable. Assertions read the draft back through form, or the page
 * itself. The variables below are shared, so a test has to call show before it uses these helpers.
 */
import { type Type, inputBinding } from '@angular/core';
import { type ComponentFixture, TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';

import { act, calculate, field, layout, rule, when } from '#shared/forms/form.fixture';
import type { AppFormField, FormLayout } from '#shared/records/app';

import { installFakeBridge } from '../../../../services/window-bridge.fixture';
import { windowProviders } from '../../../../shell/window-providers';
import { blankDraft, editableForm } from '../app-draft';
import { DragOrder } from '../drag-order';
import { FormBuilder } from '../form-builder';
import { OpenApp } from '../open-app';
import { argumentsText, parseArguments } from './catalog/argument-text';
import { CatalogSettingsComponent } from './catalog/catalog-settings';
import { LayoutAreaComponent } from './layout/layout-area';
import { LogicAreaComponent } from './logic/logic-area';
import { changeActionType, retargetCalculation } from './logic/logic-edits';
import { valueKind, valueOf } from './logic/value-kind';

let bridge: ReturnType<typeof installFakeBridge>;
let open: OpenApp;
let fixture: ComponentFixture<unknown>;
let page: HTMLElement;

beforeEach(() => {
  bridge = installFakeBridge();
});
afterEach(() => bridge.remove());

/**
 * The form is opened without an id of its own. The catalog settings edit a single field, so they
 * get the first one through a function that is read again after an edit; the other areas take
 * everything from the injected services.
 */
async function show(area: Type<unknown>, fields: AppFormField[], form: Partial<FormLayout> = {}) {
  TestBed.configureTestingModule({
    providers: [...windowProviders, provideRouter([]), OpenApp, FormBuilder, DragOrder],
  });
  open = TestBed.inject(OpenApp);
  open.load('A', null, { ...blankDraft('W'), ...editableForm(fields, layout(form)) });
  const isOfField = area === CatalogSettingsComponent;
  fixture = TestBed.createComponent(area, {
    bindings: isOfField ? [inputBinding('field', () => open.draft()?.fields[0])] : [],
  });
  page = fixture.nativeElement;
  // Elements outside the document cannot take the focus, which a test below checks. Replacing the
  // children also removes the page of the test before.
  document.body.replaceChildren(page);
  await fixture.whenStable();
}
const form = () => {
  const draft = open.draft();
  if (!draft) throw new Error('No app is open.');
  return draft;
};
/**
 * Matches the exact aria-label or the start of the visible text, and takes the first hit, with
 * inputs and text areas before buttons. "Name" therefore finds a text box even if a button that
 * starts with the same word stands above it.
 */
const named = <Control extends HTMLElement>(name: string): Control => {
  const found = [
    ...document.querySelectorAll<Control>('input, textarea'),
    ...document.querySelectorAll<Control>('button'),
  ].find(
    (control) =>
      control.getAttribute('aria-label') === name ||
      (control.closest('label') ?? control).textContent.trim().startsWith(name),
  );
  if (!found) throw new Error(`No control "${name}" in: ${document.body.textContent}`);
  return found;
};
async function click(name: string) {
  named(name).click();
  await fixture.whenStable();
}
/**
 * Sends both events, so it works for controls that listen to either. The value is read after the
 * page has settled, which shows a corrected entry: a blank rule name comes back as "Rule 1".
 */
async function type(name: string, text: string) {
  const input = named<HTMLInputElement>(name);
  input.value = text;
  input.dispatchEvent(new Event('input', { bubbles: true }));
  input.dispatchEvent(new Event('change', { bubbles: true }));
  await fixture.whenStable();
  return input.value;
}

describe('the layout of a form', () => {
  it('gains, moves, copies and loses sections, each by one edit', async () => {
    // The rule hides section "s", so it loses its target when that section is removed further
    // down.
    await show(LayoutAreaComponent, [field('a', { section: 's' }), field('b')], {
      sections: [{ id: 's', title: 'First' }],
      rules: [rule('r', [when('b', 'empty')], [act('hide', 's', { target: 'section' })])],
    });
    const titles = () => form().layout.sections.map(({ title }) => title);
    await click('Add Section');
    expect(titles()).toEqual(['First', 'Section 2']);
    // The new section has the focus in its title, so the key press below moves that section
    // without another click.
    expect(document.activeElement).toBe(named('Title of section 2'));
    document.activeElement?.dispatchEvent(
      new KeyboardEvent('keydown', { key: 'ArrowUp', altKey: true, bubbles: true }),
    );
    expect(titles()).toEqual(['Section 2', 'First']);
    await click('More for First');
    await click('Duplicate');
    expect(titles()).toEqual(['Section 2', 'First', 'First (Copy)']);
    // The copy of the section brings a copy of its field, placed right after the source and with a
    // key of its own.
    expect(form().fields.map(({ key }) => key)).toEqual(['a', 'aCopy', 'b']);
    await click('More for First');
    await click('Remove');
    // Removing a section keeps its field, now without a section, but drops the rule that pointed
    // to it. A single undo brings the rule back, which shows that all of this was one edit.
    expect(form().fields[0]?.section).toBeNull();
    expect(form().layout.rules).toEqual([]);
    open.undo();
    expect(form().layout.rules).toHaveLength(1);
  });
});

describe('the logic of a form', () => {
  it('adds a rule that can be changed, but loses neither name nor last condition', async () => {
    await show(LogicAreaComponent, [field('a', { label: 'Kind' }), field('b')]);
    await click('Add rule');
    expect(await type('Name', ' ')).toBe('Rule 1');
    expect(named<HTMLButtonElement>('Remove condition').disabled).toBe(true);
    await type('Value', 'paid');
    expect(page.textContent).toContain('When Kind equals paid, then show b.');
    await click('Add condition');
    await click('Remove condition');
    // The first of the two buttons is hit, so the condition with "paid" goes and the new one with
    // an empty value is left.
    expect(form().layout.rules[0]?.when.conditions).toMatchObject([{ fieldId: 'a', value: '' }]);

    // Puts a rule without conditions ahead of the existing one: "b" starts hidden and the later
    // rule shows it. The offer then disappears, as it has been taken up.
    await click('Always hide it before');
    expect(form().layout.rules).toMatchObject([
      { when: { conditions: [] }, actions: [{ type: 'hide', targetId: 'b' }] },
      { actions: [{ type: 'show', targetId: 'b' }] },
    ]);
    expect(page.textContent).not.toContain('Always hide it before');
  });

  it('gives a field back to the user when its calculation fills another one', () => {
    const total = field('total', { calculationId: 'make-total', readOnly: true });
    const draft = editableForm(
      [total, field('sum'), field('net')],
      layout({ calculations: [calculate('total', 'sum', ['net'])] }),
    );
    retargetCalculation(draft, 'make-total', 'sum');
    // The property has to be gone altogether; a value of false would fail here.
    expect(draft.fields[0]).not.toHaveProperty('readOnly');
    expect(draft.fields[1]).toMatchObject({ calculationId: 'make-total', readOnly: true });
    expect(draft.layout.calculations[0]?.targetFieldId).toBe('sum');
  });

  it('names nothing in an action that its type has no use for', () => {
    const action = act('copy-value', 'a', { sourceFieldId: 'b' });
    // The action is changed in place. The third argument offers a field and a calculation, but
    // "show" needs neither, so they must not turn up, and the former source field must go.
    changeActionType(action, 'show', { fieldId: 'b', calculationId: 'c' });
    expect(action).toEqual({ ...act('show', 'a'), id: action.id });
  });

  // Text that is no number is kept as typed, the empty part after the last comma is dropped, and
  // digits in a text field stay text.
  it.each([
    ['number', 'number', '12.5', 12.5],
    ['number', 'number', 'many', 'many'],
    ['checkbox', 'switch', 'false', false],
    ['tags', 'list', 'a, b,', ['a', 'b']],
    ['date', 'day', '2027-01-31', '2027-01-31'],
    ['text', 'text', '12', '12'],
  ] as const)('stores what a %s field holds', (fieldType, kind, text, value) => {
    expect(valueKind(field('a', { type: fieldType }), false)).toBe(kind);
    expect(valueOf(text, kind)).toEqual(value);
  });
});

describe('the settings of a catalog', () => {
  it('shows what became of an entry, also when nothing changed', async () => {
    await show(CatalogSettingsComponent, [field('a', { type: 'catalog' })]);
    // 200 is cut to 96. The entry of 300 gives 96 again, so the stored value does not change, yet
    // the box must not go on showing 300.
    expect(await type('Items per page', '200')).toBe('96');
    expect(await type('Items per page', '300')).toBe('96');
    await type('Items per page', '10');
    // 10 has joined the sizes and 96, the former custom size, has left them.
    expect(form().fields[0]?.catalog?.pageSizeOptions).toEqual([4, 6, 8, 10, 12, 24]);
    expect(await type('Preview height', '50')).toBe('120');
    expect(await type('Card button label', ' ')).toBe('Use this');
    await click('Featured');
    // The click would untick the box, but the order that the picker starts with has to stay on
    // offer.
    expect(named<HTMLInputElement>('Featured').checked).toBe(true);
    await click('Name (Z–A)');
    expect(form().fields[0]?.catalog?.sortOptions).toEqual(['featured', 'title-asc']);
  });

  it('keeps items apart by their stored ids', async () => {
    await show(CatalogSettingsComponent, [field('a', { type: 'catalog' })]);
    await click('Add item');
    await click('Add item');
    // "item-1" is taken by the first item, so a 2 is appended to keep the ids distinct. An emptied
    // title falls back to that id.
    expect(await type('Stored id', 'item-1')).toBe('item-12');
    expect(await type('Title', '')).toBe('item-12');
    await type('Body', '<b>{{ a }}</b>');
    await click('Move item-12 up');
    expect(form().fields[0]?.catalog?.source.items).toMatchObject([
      { id: 'item-12', body: '<b>{{ a }}</b>' },
      { id: 'item-1', title: 'Item 1' },
    ]);
  });

  // A colon inside an indented line belongs to the value, and an indented blank line becomes an
  // empty one. A line without a colon is refused, as is a value of 10,001 characters, one above
  // the limit.
  it.each<[string, Record<string, string> | null]>([
    ['table: products\nlimit: 50', { table: 'products', limit: '50' }],
    ['sql: select *\n  from a\n  \n  where b: c', { sql: 'select *\nfrom a\n\nwhere b: c' }],
    ['', {}],
    ['products', null],
    [`a: ${'x'.repeat(10_001)}`, null],
  ])('reads arguments, as in case %#', (text, values) => {
    expect(parseArguments(text)).toEqual(values);
    // Writing the values out again must give the same text, so the user's entry does not change
    // its look.
    if (values) expect(argumentsText(values)).toBe(text);
  });
});
