/*
 * Runs the mapping studio in a real dialog against a fake bridge that makes up its preview answers
 * from the rules it is sent. A helper opens the dialog for a step and returns ways to click, type
 * and read the error, along with the promise of the result. The dialog tests cover saving
 * releases, version conflicts, edits during a preview and applying drafts. The tables at the end
 * check source paths and patch numbers without a dialog.
 */
import { Dialog } from '@angular/cdk/dialog';
import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { IPC } from '#shared/channels';
import type { WorkflowStep } from '#shared/workflow/definition';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { windowProviders } from '../../../shell/window-providers';
import { blankStep } from '../editing/step-inputs';
import { nextPatch } from './mapping-releases';
import { openMappingStudioDialog } from './open-mapping-studio';
import { sourceValueExpression } from './source-path';

let bridge: ReturnType<typeof installFakeBridge>;
/** Holds back the answers to previews while it is there. */
let gate: PromiseWithResolvers<void> | undefined;

beforeEach(() => {
  TestBed.configureTestingModule({ providers: windowProviders });
  Element.prototype.scrollIntoView = () => undefined;
  bridge = installFakeBridge();
  // A gate left over from an earlier test would hold back the previews of the next one.
  gate = undefined;
  // The signature depends on the rules alone: equal rules give equal signatures, and another key
  // gives another one. A rule without a key is answered with an error, which keeps a release from
  // being saved.
  bridge.answer(IPC.workflow.mappingPreview, async (payload) => {
    const { mappings } = Object(payload);
    // Without a gate there is nothing to wait for, and the answer comes at once.
    await gate?.promise;
    return {
      outputs: {},
      errors: mappings.some(({ key }: { key: string }) => !key)
        ? [{ key: '', message: 'Target key is invalid.' }]
        : [],
      inferredSourceSchema: { version: 1, fields: [{ path: '$', type: 'object', required: true }] },
      sourceCompatibility: null,
      signature: `signature of ${JSON.stringify(mappings)}`,
    };
  });
});

// The helpers search the whole document, so a dialog left open could be taken for that of the next
// test.
afterEach(() => {
  TestBed.inject(Dialog).closeAll();
  bridge.remove();
});

/**
 * Gives the answer of the bridge and the rendering that follows a moment of real time.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve, 30));

async function openStudio(step: Partial<WorkflowStep>) {
  const result = openMappingStudioDialog(TestBed.inject(Dialog), {
    ...blankStep('DATA_MAPPING'),
    ...step,
  });
  // It loads when it is opened for the first time.
  const footer = () => document.querySelector('qx-data-mapping-studio > footer');
  // The footer is a direct child of the studio, so its parent is the studio element.
  const studio = (await vi.waitUntil(footer)).parentElement!;
  TestBed.tick();
  return {
    result,
    error: () => studio.querySelector('.error')?.textContent?.trim(),
    // Compares only the start of the label, so "Save v" finds the button whatever version it
    // names.
    async click(name: string) {
      const buttons = [...studio.querySelectorAll('button')];
      buttons.find(({ textContent }) => textContent?.trim().startsWith(name))!.click();
      await settle();
    },
    // Setting a value from a script fires no event, so the input event is sent by hand.
    async type(selector: string, text: string) {
      const field = studio.querySelector<HTMLInputElement>(selector)!;
      field.value = text;
      field.dispatchEvent(new Event('input'));
      await settle();
    },
  };
}

/**
 * The form a rule has after loading. The first test stores the short form, a target with its
 * value, and expects this one back.
 */
const rule = { key: 'total', value: '{{ input.params.amount }}', type: 'auto', required: false };
/**
 * Compared as text, so it fits only while the properties of the rule keep this order.
 */
const signature = `signature of ${JSON.stringify([rule])}`;

it('saves a release with the signature of its rules, and keeps all else of the step', async () => {
  const old = { version: '0.9.0', signature: 's', rules: [], createdAt: '2027-01-01T00:00:00Z' };
  const { click, result } = await openStudio({
    inputs: { mappings: { total: rule.value }, outputKey: 'kept' },
    metadata: { note: 'kept', mappingReleases: [...Array(20).fill(old), 'broken'] },
  });
  await click('Save v1.0.0');
  const { inputs, metadata } = (await result)!;
  const source = { sourceExpression: 'input.params', sourceSchema: null, schemaMode: 'off' };
  expect(inputs).toEqual({
    mappings: [rule],
    mappingVersion: '1.0.0',
    outputKey: 'kept',
    ...source,
  });
  // Twenty valid releases and the new one would make 21. The list stays at 20 with the new one
  // first, and the broken entry is gone.
  const releases = metadata['mappingReleases'];
  expect(releases).toHaveLength(20);
  expect(Object(releases)[0]).toMatchObject({
    version: '1.0.0',
    signature,
    rules: [rule],
    ...source,
  });
  expect(metadata['note']).toBe('kept');
});

it('never gives a version another meaning', async () => {
  const release = { version: '1.0.0', signature, rules: [rule], createdAt: '2027-01-01T00:00:00Z' };
  const { click, type, error, result } = await openStudio({
    inputs: { mappings: [rule] },
    metadata: { mappingReleases: [release] },
  });
  // Another key changes the signature while the version stays 1.0.0, which is the conflict this
  // test is about.
  await type('li .key', 'sum');
  await click('Save v1.0.0');
  await vi.waitFor(() =>
    expect(error()).toBe(
      'Version 1.0.0 already identifies different mapping rules. Increase the version first.',
    ),
  );
  await type('li .key', 'total');
  // Typing a default and emptying it must remove the property again. An empty default left in the
  // rule would change the signature, and the save below would be refused.
  await type('[aria-label="Default value"]', '5');
  await type('[aria-label="Default value"]', '');
  await click('Save v1.0.0');
  // The version is known with the same signature, so saving closes the dialog without adding a
  // second release.
  expect((await result)?.metadata['mappingReleases']).toEqual([release]);
});

it('saves nothing for rules that changed while they were tested', async () => {
  const { click, type, error } = await openStudio({ inputs: { mappings: [rule] } });
  // Set before the click, so the preview is still waiting when the key changes. Opening the gate
  // then delivers an answer for rules that are out of date.
  gate = Promise.withResolvers();
  await click('Save v1.0.0');
  await type('li .key', 'sum');
  gate.resolve();
  await vi.waitFor(() =>
    expect(error()).toBe('The mapping changed while it was tested. Please try again.'),
  );
  // The outdated preview must not be shown either, and the signature would give it away.
  expect(document.querySelector('qx-data-mapping-studio')?.textContent).not.toContain('Signature');
});

it.each([
  [
    'a version of another form',
    '#mapping-version',
    '1.0',
    'Mapping version must use Major.Minor.Patch.',
  ],
  ['data that is no JSON', 'textarea', '{', /JSON/],
  ['a rule with a fault', 'li .key', '', ''],
])('saves no release with %s, but applies the draft', async (_, selector, text, message) => {
  const { click, type, error, result } = await openStudio({ inputs: { mappings: [rule] } });
  await type(selector, text);
  await click('Save v');
  await vi.waitFor(() => expect(error()).toMatch(message));
  await click('Apply draft');
  // The step had no releases, so the empty list shows that the refused save left nothing behind.
  expect((await result)?.metadata).toEqual({ mappingReleases: [] });
});

// The $ stands for the source itself, and each [] reads the first element of a list.
it.each([
  ['$', 'input.params'],
  ['customer.id', 'input.params.customer.id'],
  ['items[].sku', 'input.params.items[0].sku'],
  ['$[].name', 'input.params[0].name'],
  ['$[][]', 'input.params[0][0]'],
])('the value at %s is read by %s', (path, expression) => {
  expect(sourceValueExpression('input.params', path)).toBe(expression);
  // A source that already has braces must give the same path, without braces inside it.
  expect(sourceValueExpression('{{ input.params }}', path)).toBe(expression);
});

// The patch counts as a number, so 9 is followed by 10. Leading zeros in front of it stay, and
// 1.0, which has no patch, becomes 1.0.0.
it.each([
  ['1.4.9', '1.4.10'],
  ['01.0.0', '01.0.1'],
  ['1.0', '1.0.0'],
])('the patch after %s is %s', (version, next) => {
  expect(nextPatch(version)).toBe(next);
});
