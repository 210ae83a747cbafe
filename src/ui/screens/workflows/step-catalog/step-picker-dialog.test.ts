/*
 * Checks the step catalog, the search over it and the dialog that offers it, against the real list
 * of step types and not a made-up one. A new type is therefore covered as soon as it is in
 * STEP_TYPES.
 */
import { Dialog } from '@angular/cdk/dialog';
import { TestBed } from '@angular/core/testing';
import { afterEach, expect, it, vi } from 'vitest';

import { STEP_TYPES, type StepType } from '#shared/step-types';
import { STEPS } from '#shared/steps/steps';

import { ADDABLE_STEP_TYPES, stepMeta } from './step-catalog';
import { StepPickerDialogComponent } from './step-picker-dialog';
import { findSteps } from './step-search';

// The dialog test looks through the whole document, so a dialog left open could be found by a
// later test.
afterEach(() => TestBed.inject(Dialog).closeAll());

const typesIn = (text: string, filter: Parameters<typeof findSteps>[1] = 'all') =>
  findSteps(text, filter).map(({ type }) => type);

// The first count is worked out from the catalog, so it follows when a flow type is added. Case
// and outer spaces must not matter, blank text finds nothing, and a retired type stays hidden.
it.each([
  ['  FLOW control ', ADDABLE_STEP_TYPES.filter(({ group }) => group === 'flow').length],
  ['weighs the options', 1],
  ['   ', 0],
  ['desktop action', 0],
])('the search for "%s" finds %i types', (text, count) => {
  expect(typesIn(text)).toHaveLength(count);
});

it('finds a type first by its own name, which Enter then takes', () => {
  // Compares by identity: the search has to return the catalog's own entries, as a copy would
  // count as missed.
  const missed = ADDABLE_STEP_TYPES.filter((entry) => findSteps(entry.label, 'all')[0] !== entry);
  expect(missed.map(({ label }) => label)).toEqual([]);
});

it.each([
  ['web page', 'HTTP_REQUEST'],
  ['post', 'NOTIFICATION'],
  ['approve', 'HUMAN_APPROVAL'],
  ['repeat', 'LOOP_STEPS'],
  ['if', 'CONDITION'],
])('knows what people call "%s"', (text, type) => {
  // Only the first place is fixed; other types may follow.
  expect(typesIn(text)[0]).toBe(type);
});

it('searches only the chosen category', () => {
  expect(typesIn('e-mail', 'git')).toEqual([]);
  expect(typesIn('e-mail', 'communication')).toContain('EMAIL_SEND');
});

it('every type has an entry of its own, and only retired ones cannot be added', () => {
  const labels = new Set(STEP_TYPES.map((type) => stepMeta(type).label));
  // A Set drops duplicates, so equal sizes mean that no two types share a label.
  expect(labels.size).toBe(STEP_TYPES.length);
  const addable = new Set(ADDABLE_STEP_TYPES.map(({ type }) => type));
  expect(STEP_TYPES.filter((type) => !addable.has(type))).toEqual(['DESKTOP_ACTION']);
});

it('every type has an icon that the kit knows', () => {
  const named = (type: StepType) => STEPS[type].editor.icon;
  expect(STEP_TYPES.filter((type) => stepMeta(type).icon !== named(type))).toEqual([]);
});

it('takes the first match with Enter, and nothing without a match', async () => {
  const closed = vi.fn();
  const data = { context: 'to append' };
  TestBed.inject(Dialog).open(StepPickerDialogComponent, { data }).closed.subscribe(closed);
  const settle = () => new Promise((resolve) => setTimeout(resolve, 20));
  await settle();
  const field = document.querySelector<HTMLInputElement>('.qx-dialog input');
  expect(document.querySelector('.qx-dialog')?.textContent).toContain(
    'Choose a step type to append',
  );
  // The text without a match comes first: had Enter closed the dialog then, the calls recorded
  // below would differ from the single one expected.
  for (const text of ['no such thing', 'switch']) {
    if (field) field.value = text;
    field?.dispatchEvent(new Event('input'));
    await settle();
    field?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true }));
  }
  expect(closed.mock.calls).toEqual([[findSteps('switch', 'all')[0]?.type]]);
});
