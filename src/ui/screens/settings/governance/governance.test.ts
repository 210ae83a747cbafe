import { TestBed } from '@angular/core/testing';

import {
  DEFAULT_GOVERNANCE_POLICY,
  type GovernancePolicy,
} from '#shared/governance/governance-policy';

import { SettingsStore } from '../../../services/settings-store';
import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { windowProviders } from '../../../shell/window-providers';
import { PageStatus } from '../page-status';
import { SettingsForm } from '../settings-form';
import { dryRunContext } from './dry-run';
import { Governance } from './governance';
import { GovernanceSectionComponent } from './governance-section';
import { amountOf, amountText, hostOf } from './policy-draft';

let bridge: ReturnType<typeof installFakeBridge>;
let stored: GovernancePolicy;
beforeEach(() => {
  bridge = installFakeBridge();
  stored = {
    ...DEFAULT_GOVERNANCE_POLICY,
    mode: 'enforce',
    allowedModels: ['local-*'],
    maxEstimatedCostUsd: 5,
  };
  bridge.answer('settings:get', () => ({ governancePolicy: stored }));
  bridge.answer('settings:update', (change) => {
    stored = Object(change).governancePolicy;
    return { governancePolicy: stored };
  });
  bridge.answer('policy:decisions', () => []);
  bridge.answer('audit:list', () => []);
  bridge.answer('audit:export-status', () => null);
  TestBed.configureTestingModule({
    providers: [windowProviders, Governance, PageStatus, SettingsForm],
  });
});
afterEach(() => bridge.remove());

const settle = () => new Promise((resolve) => setTimeout(resolve, 20));

async function open() {
  await TestBed.inject(SettingsStore).load();
  const fixture = TestBed.createComponent(GovernanceSectionComponent);
  await settle();
  const page: HTMLElement = fixture.nativeElement;
  const field = (name: string) => {
    const found = page.querySelector<HTMLInputElement>(`#setting-governancePolicy-${name}`);
    if (!found) throw new Error(`There is no field "${name}".`);
    return found;
  };
  return {
    page,
    field,
    async type(name: string, text: string) {
      field(name).value = text;
      field(name).dispatchEvent(new Event('input'));
      await settle();
    },
    async press(label: string) {
      const buttons = [...page.querySelectorAll('button')];
      buttons.find((button) => button.textContent.trim() === label)?.click();
      await settle();
    },
  };
}

it('saves what was changed, and leaves the rest of the policy as it is stored', async () => {
  const { field, type, press } = await open();
  await type('allowedOutboundHosts', 'https://API.example.test:8443/v1\n\n *.office.example ');
  await type('maxEstimatedCostUsd', '');
  await press('Save Policy');
  expect(stored).toEqual({
    ...DEFAULT_GOVERNANCE_POLICY,
    mode: 'enforce',
    allowedModels: ['local-*'],
    allowedOutboundHosts: ['api.example.test', '*.office.example'],
  });
  expect(field('allowedOutboundHosts').value).toBe('api.example.test\n*.office.example');
});

it('keeps what was typed when it cannot be saved, and says why', async () => {
  const { page, field, type, press } = await open();
  bridge.answer('settings:update', () => {
    throw new Error('governancePolicy.maxEstimatedCostUsd: too large');
  });
  await type('maxEstimatedCostUsd', '2000000');
  await press('Save Policy');
  expect(page.querySelector('[role=alert]')?.textContent).toContain('too large');
  expect(field('maxEstimatedCostUsd').value).toBe('2000000');
});

it('tries the saved policy, and lists the decision', async () => {
  const { page, press } = await open();
  const decision = {
    id: 'PD1',
    timestamp: '2027-01-01T10:00:00.000Z',
    action: 'network.request',
    outcome: 'deny',
    reason: 'Outbound host "b.example" is outside the allowed host list.',
    matchedRule: 'network.allowedHosts',
    context: { host: 'b.example' },
    dryRun: true,
  };
  bridge.answer('policy:dryRun', () => decision);
  bridge.answer('policy:decisions', () => [decision]);
  TestBed.inject(Governance).action.set('network.request');
  TestBed.inject(Governance).changeTrial({ host: 'https://B.example/x', model: 'other' });
  await press('Evaluate');
  expect(bridge.payloadsOf('policy:dryRun')).toEqual([
    { action: 'network.request', context: { host: 'b.example', method: 'GET' } },
  ]);
  expect(page.querySelector('qx-policy-trial [data-outcome=deny]')?.textContent).toMatch(
    /Denied.*b\.example.*network\.allowedHosts/s,
  );
  expect(page.querySelector('li[data-outcome=deny]')?.textContent).toMatch(
    /Outbound HTTP request.*Dry run/s,
  );
});

it.each([
  ['https://user:pass@API.example.test:8443/v1?q=a@b', 'api.example.test'],
  ['*.Example.test:443', '*.example.test'],
  ['example.test.', 'example.test'],
  ['http://[::1]:8080/', '[::1]'],
  ['[::1]', '[::1]'],
  ['localhost', 'localhost'],
])('reads the host of %s', (address, host) => {
  expect(hostOf(address)).toBe(host);
});

it.each([
  ['', null],
  ['1,000.50', 1000.5],
  ['.5', 0.5],
  ['-5', 0],
  ['.', 0],
])('reads the amount "%s"', (typed, amount) => {
  expect(amountOf(amountText(typed))).toBe(amount);
});

it('says nothing of what was left empty, except of a box', () => {
  expect(dryRunContext('cost.run', { estimatedCostUsd: '' })).toEqual({});
  expect(dryRunContext('cost.run', { estimatedCostUsd: '0' })).toEqual({ estimatedCostUsd: 0 });
  expect(dryRunContext('promotion.production', {})).toEqual({ approved: false });
});
