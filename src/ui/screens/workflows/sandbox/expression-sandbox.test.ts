/*
 * Tries the sandbox dialog from outside: opens it, types into its fields, presses its buttons and
 * reads what is drawn. The helper openSandbox waits for the component and returns functions that
 * read the page when they are called, so the tests can poll them. Polling is needed because an
 * evaluation may be put off when the one before was slow.
 */
import { Dialog } from '@angular/cdk/dialog';
import { TestBed } from '@angular/core/testing';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';

import { windowProviders } from '../../../shell/window-providers';
import { type SandboxDialogData, openSandboxDialog } from './open-sandbox-dialog';

beforeEach(() => TestBed.configureTestingModule({ providers: windowProviders }));
// The helper finds the dialog by its selector in the whole document, so one left open would be
// found by the next test.
afterEach(() => TestBed.inject(Dialog).closeAll());

const settle = () => new Promise((resolve) => setTimeout(resolve, 20));

async function openSandbox(data?: SandboxDialogData) {
  // Handed on inside an object below. If an async function returned this promise itself, its
  // caller would wait until the dialog is closed.
  const closed = openSandboxDialog(TestBed.inject(Dialog), data);
  const find = () => document.querySelector('qx-workflow-expression-sandbox-dialog');
  // It loads when it is opened for the first time.
  const sandbox = await vi.waitUntil(find);
  await settle();
  // Relies on the order in the template: the expression first, then the sample data.
  const [expression, context] = sandbox.querySelectorAll('textarea');
  const type = (field?: HTMLTextAreaElement) => async (text: string) => {
    field!.value = text;
    // Setting a value from code raises no input event, so the component would not notice the text
    // without this.
    field!.dispatchEvent(new Event('input'));
    await settle();
  };
  return {
    closed,
    expression: () => expression?.value,
    context: () => JSON.parse(context!.value),
    result: () => [
      sandbox.querySelector('.type')?.textContent,
      sandbox.querySelector('.value')?.textContent?.trim(),
    ],
    contextError: () => sandbox.querySelector('#sandbox-context-error')?.textContent,
    typeExpression: type(expression),
    typeContext: type(context),
    async click(name: string) {
      const buttons = [...sandbox.querySelectorAll('button')];
      buttons.find(({ textContent }) => textContent?.trim() === name)!.click();
      await settle();
    },
  };
}

it('tries templates with the results of the steps before', async () => {
  // Covers an empty key, a step without keys and a key that comes twice; only a and b may remain.
  const sandbox = await openSandbox({
    precedingSteps: [{ outputKeys: ['a', ''] }, {}, { outputKeys: ['a', 'b'] }],
  });
  expect(sandbox.expression()).toBe('{{ results.a }}');
  expect(Object.keys(sandbox.context().results)).toEqual(['a', 'b']);
  await expect.poll(sandbox.result).toEqual(['STRING', 'Sample output from a']);

  await sandbox.click('uppercase');
  expect(sandbox.expression()).toBe('{{ uppercase results.a }}');
  await expect.poll(sandbox.result).toEqual(['STRING', 'SAMPLE OUTPUT FROM A']);
  await sandbox.typeExpression('{{ results.a > 1 }}');
  await expect
    .poll(sandbox.result)
    .toEqual([
      'SYNTAX / EVALUATION ERROR',
      expect.stringContaining('Use a Condition or Switch step'),
    ]);
  // A preset replaces the sample data too, so results.a is now an object and no longer a text.
  await sandbox.click('JSON Formatting');
  await expect.poll(() => sandbox.result()[1]).toBe('{"status":"ready","items":["A","B","C"]}');
});

it('tries expressions of fields when no steps are given', async () => {
  const sandbox = await openSandbox();
  expect(sandbox.context().variables).toEqual({ env: 'production', threshold: 100 });
  // The expected text is taken from the sample data, so another sample address does not break the
  // test.
  await expect
    .poll(sandbox.result)
    .toEqual(['STRING', sandbox.context().steps.httpApi.output.data.user.email]);
  await sandbox.click('Risk Score Conditional Branching');
  await sandbox.typeExpression('results.riskScore >= 75');
  await expect.poll(sandbox.result).toEqual(['BOOLEAN', 'true']);
  await sandbox.click('Done');
  await sandbox.closed;
});

it('says what is wrong with the sample data, and leaves it as it is', async () => {
  // An empty list still means a workflow, but offers no result to read, so the expression falls
  // back to input.params.value.
  const sandbox = await openSandbox({ precedingSteps: [] });
  await expect.poll(sandbox.result).toEqual(['STRING', 'Sample value']);
  await sandbox.typeContext('[]');
  await expect.poll(sandbox.contextError).toMatch(/^Context must be a JSON object/);
  await sandbox.typeContext('{');
  await expect.poll(sandbox.contextError).toMatch(/^Invalid JSON context: ./);
  await sandbox.click('Format');
  expect(sandbox.contextError()).toMatch(/^Invalid JSON context: ./);
  await sandbox.typeContext('{"input":{"params":{"value":[1]}}}');
  await expect.poll(sandbox.result).toEqual(['ARRAY', '[\n  1\n]']);
  expect(sandbox.contextError()).toBe('');
});
