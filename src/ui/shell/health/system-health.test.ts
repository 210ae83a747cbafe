import { TestBed } from '@angular/core/testing';

import { installFakeBridge } from '../../services/window-bridge.fixture';
import { ShellDialogs } from '../dialogs';
import { MetricsStore } from '../status/metrics-store';
import { windowProviders } from '../window-providers';
// Loaded here, it takes no time of the first test.
import './system-health-dialog';

const health = {
  database: 'up',
  scheduler: 'up',
  providers: 'up',
  workers: 'up',
  mcpServers: 'up',
} as const;
const system = { queueSize: 2, tasksExecuted: 9, tasksFailed: 1, buildSuccessRate: 0.857 };

describe('the system health dialog', () => {
  let bridge: ReturnType<typeof installFakeBridge>;

  beforeEach(() => {
    bridge = installFakeBridge();
    bridge.answer('metrics:health', () => health);
    bridge.answer('metrics:system', () => ({ ...system, tokenUsage: { total: 1_234_567.4 } }));
    bridge.answer('metrics:hardware', () => null);
    bridge.answer('metrics:dashboard', () => null);
    TestBed.configureTestingModule({ providers: windowProviders });
  });
  afterEach(() => bridge.remove());

  async function open() {
    await TestBed.inject(ShellDialogs).show('health');
    await TestBed.tick();
    const dialog = document.querySelector('qx-system-health-dialog');
    if (!dialog) throw new Error('It did not open.');
    const press = (label: string) =>
      [...dialog.querySelectorAll('button')]
        .find(({ textContent }) => textContent.includes(label))
        ?.click();
    return { dialog, press };
  }

  it('shows at once what is known, and asks only for what is missing', async () => {
    await TestBed.inject(MetricsStore).load();
    const asked = bridge.sent.length;
    const { dialog, press } = await open();
    expect(dialog.querySelector('h2')?.textContent).toBe('All systems operational');
    expect(dialog.querySelector('dl')?.textContent).toMatch(/86%.*1,234,567/);
    expect(bridge.sent).toHaveLength(asked);

    bridge.tell('event:health-changed', { ...health, workers: 'down' });
    await TestBed.tick();
    expect(dialog.querySelector('h2')?.textContent).toBe('System issues detected');
    press('Close');
  });

  it('writes one bundle however often it is asked, and tells a failure in its place', async () => {
    bridge.answer('logs:exportSupportBundle', () => Promise.reject(new Error('The disk is full.')));
    const { dialog, press } = await open();
    press('Export Support Bundle');
    press('Export Support Bundle');
    await vi.waitFor(() => {
      TestBed.tick();
      expect(dialog.querySelector('.actions [role=alert]')?.textContent).toContain('disk is full');
    });
    expect(bridge.payloadsOf('logs:exportSupportBundle')).toHaveLength(1);
    press('Close');
  });
});
