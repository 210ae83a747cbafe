/*
 * Runs the getting-started page against a fake bridge whose handlers keep a small onboarding state
 * and a list of workflows. The tests change that state or single answers first, then open the
 * page, click through its steps and wait for the texts that prove where it stands. They cover the
 * whole way from role to finished workspace, a provider without a key, and a failing check.
 */
import { TestBed } from '@angular/core/testing';

import type { OnboardingState } from '#shared/records/onboarding';

import { installFakeBridge } from '../../services/window-bridge.fixture';
import { windowProviders } from '../../shell/window-providers';
import GettingStartedComponent from './getting-started';

describe('GettingStartedComponent', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  // What the fake main process remembers. The handlers read it at each call, so a test can replace
  // it before it opens the page.
  let state: Partial<OnboardingState>;
  let workflows: object[];

  beforeEach(() => {
    state = {
      progress: 'not_started',
      role: null,
      sampleDataInstalled: false,
      downloadDefaultModelApproved: false,
    };
    workflows = [];
    bridge = installFakeBridge();
    TestBed.configureTestingModule({ providers: windowProviders });
    bridge.answer('onboarding:status', () => state);
    for (const [channel, progress] of [
      ['onboarding:saveRole', 'in_progress'],
      ['onboarding:complete', 'completed'],
    ] as const) {
      // Merges what the page sends into the state and moves the progress on, so a later status
      // request reports the saved role. `Object` makes the untyped payload spreadable.
      bridge.answer(channel, (payload) => (state = { ...state, ...Object(payload), progress }));
    }
    bridge.answer('provider:list', () => []);
    bridge.answer('settings:get', () => ({ workspaceRoot: ' ' }));
    bridge.answer('ollama:checkHealth', () => ({ reachable: false }));
    bridge.answer('workflow:list', () => workflows);
    // The list is empty until the page asks for the default workflow, so "Delivery" and its 6
    // steps can only appear after that request.
    bridge.answer('workflow:resetDefault', () => {
      workflows = [{ id: 'default-workflow', name: 'Delivery', stepCount: 6, version: '1.0.0' }];
    });
  });
  afterEach(() => bridge.remove());

  async function open() {
    const fixture = TestBed.createComponent(GettingStartedComponent);
    const element: HTMLElement = fixture.nativeElement;
    // Answers arrive asynchronously, so the text is looked for repeatedly, each time after the
    // page has settled.
    const shows = (text: string) =>
      vi.waitFor(async () => {
        await fixture.whenStable();
        expect(element.textContent).toContain(text);
      });
    // Matches part of a button's text and does nothing when there is no such button; a wrong label
    // thus shows up in the next expectation, not here.
    const click = (label: string) =>
      [...element.querySelectorAll('button')]
        .find(({ textContent }) => textContent.includes(label))
        ?.click();
    return { element, shows, click };
  }

  it('leads from a role to a workspace with a workflow to begin with', async () => {
    const { shows, click } = await open();
    await shows('What do you want Orvane to help with?');
    click('Operations');
    await shows('Configure your default AI engine');
    click('Continue with cloud AI');
    await shows('Configure a provider before running AI steps.');
    await shows('6 steps · v1.0.0');
    // The click belongs to the retry, because it has no effect as long as the button is missing.
    // The list must hold exactly one payload, so finishing twice would not pass.
    await vi.waitFor(() => {
      click('Finish setup');
      expect(bridge.payloadsOf('onboarding:complete')).toEqual([
        { role: 'operations', installSampleData: false, downloadDefaultModelApproved: false },
      ]);
    });
    await shows('Your operations workspace is prepared.');
    await shows('Open Delivery');
  });

  it('needs no other agent beside a local one that works without a key', async () => {
    // Starting with this progress skips the role step. The one provider carries no key, and its
    // only model is classified as `general`.
    state = { ...state, progress: 'in_progress', role: 'finance' };
    const modelClassifications = { local: ['general'] };
    bridge.answer('provider:list', () => [
      { id: 'PV1', providerName: 'CUSTOM', models: ['local'], modelClassifications },
    ]);
    const { shows, click } = await open();
    await shows('Configure your default AI engine');
    click('Continue with cloud AI');
    await shows('An active provider is configured.');
  });

  it('goes on where the user left it, even when not all can be checked', async () => {
    state = { ...state, progress: 'in_progress', role: 'finance' };
    // A provider list that cannot be read must not block the way: the engine step still opens, and
    // the failure ends as a notice in the workspace step.
    bridge.answer('provider:list', () => {
      throw new Error('Busy.');
    });
    const { shows, click } = await open();
    await shows('Configure your default AI engine');
    click('Continue with cloud AI');
    await shows('Some readiness checks are unavailable');
  });
});
