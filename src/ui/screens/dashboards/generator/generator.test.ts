/*
 * Plays the whole way through the generator dialog against a fake bridge: choose a source, be
 * stopped for lack of a connection, choose one, generate, store. The bridge answers each channel
 * that the dialog needs and records the payloads, on which the test then checks what was sent and
 * how often.
 */
import { Dialog } from '@angular/cdk/dialog';
import { ApplicationRef, signal } from '@angular/core';
import { TestBed } from '@angular/core/testing';

// Loaded before the tests begin: the first time takes long.
import '../../../kit/ai-questions/ai-generate-dialog';
import { IpcClient } from '../../../services/ipc-client';
import { ProviderStore } from '../../../services/provider-store';
import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { findControl } from '../../../services/window.fixture';
import { windowProviders } from '../../../shell/window-providers';
import { DashboardRecords } from '../dashboard-records';
import './data-choice';
import { openDashboardGenerateDialog } from './open-dashboard-generate-dialog';

it('writes a dashboard over the database that the user has chosen, and stores it once', async () => {
  const bridge = installFakeBridge();
  bridge.answer('mentions:catalog', () => []);
  bridge.answer('dataSources:list', () => [{ id: 'c1', name: 'Shop' }]);
  bridge.answer('dashboards:list', () => []);
  // Without questions, the dialog goes on to generating without a step in between.
  bridge.answer('dashboards:aiClarify', () => ({ questions: [] }));
  bridge.answer('dashboards:aiGenerate', () => ({ id: 'by-model', name: 'Sales', widgets: [{}] }));
  // Hands back the definition it was sent, so the result of the dialog shows what was stored.
  bridge.answer('dashboards:upsert', (payload) => Object(payload).definition);
  const providers = signal([
    { id: 'PV1', providerName: 'OLLAMA', models: ['m'], modelClassifications: {} },
  ]);
  TestBed.configureTestingModule({
    providers: [
      ...windowProviders,
      { provide: ProviderStore, useValue: { providers, loaded: signal(true) } },
    ],
  });
  const click = async (name: string) => {
    // The control may appear only after pending work, so it is looked for repeatedly; afterwards
    // the application has to settle before the next check.
    (await vi.waitFor(() => findControl(name))).click();
    await TestBed.inject(ApplicationRef).whenStable();
  };
  const dialog = TestBed.inject(Dialog);
  const made = openDashboardGenerateDialog(
    dialog,
    TestBed.inject(IpcClient),
    TestBed.inject(DashboardRecords),
  );
  await vi.waitFor(() => expect(document.querySelectorAll('[name=data-source]')).toHaveLength(3));
  // The second card is the existing database. It is disabled until the connections have arrived,
  // and throwing makes waitFor try again.
  const database = await vi.waitFor(() => {
    const found = document.querySelectorAll<HTMLInputElement>('[name=data-source]')[1];
    if (!found || found.disabled) throw new Error('There is no connection yet.');
    return found;
  });
  database.click();
  const example = document.querySelector('qx-ai-examples button');
  if (example instanceof HTMLElement) example.click();
  await click('Generate dashboard');
  expect(document.body.textContent).toContain('Choose the database that the dashboard shall read.');
  // The obstacle stops the dialog before the AI is asked anything.
  expect(bridge.payloadsOf('dashboards:aiClarify')).toEqual([]);

  document.querySelector<HTMLElement>('qx-data-choice qx-select button')?.click();
  (
    await vi.waitFor(() => {
      // Searched in the whole document, since the options need not be rendered inside the select.
      const option = document.querySelector<HTMLElement>('[role=option]');
      if (!option) throw new Error('There is no option.');
      return option;
    })
  ).click();
  await click('Generate dashboard');
  const dashboard = await made;
  expect(bridge.payloadsOf('dashboards:aiGenerate')).toMatchObject([
    { data: { mode: 'existing', connectionId: 'c1' } },
  ]);
  // The array has to match in length as well, so this also proves a single store.
  expect(bridge.payloadsOf('dashboards:upsert')).toMatchObject([{ name: 'Sales' }]);
  // The id that the model made up is not kept for the stored dashboard.
  expect(dashboard?.id).not.toBe('by-model');
  dialog.closeAll();
  bridge.remove();
});
