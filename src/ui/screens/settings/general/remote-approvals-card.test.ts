/*
 * Tests the remote approvals card against a fake bridge that keeps the status in a variable, as
 * the main process would. One test follows changes into that store; the other refuses a change and
 * checks that the card shows the true state again. Both find controls by their label text, so they
 * depend on the wording in the template and not on its structure.
 */
import { TestBed } from '@angular/core/testing';

import type { RemoteApprovalsStatus } from '#shared/channels/webhook-approvals';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { windowProviders } from '../../../shell/window-providers';
import { PageStatus } from '../page-status';
import { RemoteApprovalsCardComponent } from './remote-approvals-card';

const status: RemoteApprovalsStatus = {
  enabled: false,
  relayConnected: true,
  windowHours: 24,
  forwardToChannels: false,
  lastSentAt: null,
  lastError: null,
  waiting: 0,
};

let bridge: ReturnType<typeof installFakeBridge>;
let stored: RemoteApprovalsStatus;
beforeEach(() => {
  // Each test starts from the same object. The handlers replace stored with a copy and leave this
  // one unchanged.
  stored = status;
  bridge = installFakeBridge();
  bridge.answer('webhook:remoteApprovalsStatus', () => stored);
  // Merges the change and answers with the whole new status, because the card shows this answer
  // without asking again.
  bridge.answer(
    'webhook:remoteApprovalsConfigure',
    (change) => (stored = { ...stored, ...Object(change) }),
  );
  TestBed.configureTestingModule({ providers: [windowProviders, PageStatus] });
});
// Takes the fake away, so the next test installs its own.
afterEach(() => bridge.remove());

async function open() {
  const fixture = TestBed.createComponent(RemoteApprovalsCardComponent);
  // The card starts to load in its constructor, so its controls are looked for only after things
  // have settled.
  await fixture.whenStable();
  const host: HTMLElement = fixture.nativeElement;
  // Part of the label text is enough, and the first match wins. A label's control is the field
  // that it belongs to.
  const labelled = (text: string) =>
    [...host.querySelectorAll('label')].find((label) => label.textContent.includes(text))?.control;
  const control = (text: string) => {
    const found = labelled(text);
    // Names the missing label in the failure, where a null would fail later and say less.
    if (!(found instanceof HTMLInputElement)) throw new Error(`Nothing is labelled "${text}".`);
    return found;
  };
  return {
    host,
    control,
    async press(text: string) {
      control(text).click();
      await fixture.whenStable();
    },
  };
}

it('stores each change at once', async () => {
  const { control, press } = await open();
  // The switch is labelled by its state: pressing "Off" turns it on, and it is found as "On"
  // below.
  await press('Off');
  await press('3 days');
  await press('Also send the link');
  // "3 days" is stored as 72 hours.
  expect(stored).toMatchObject({ enabled: true, windowHours: 72, forwardToChannels: true });
  expect([control('On').checked, control('3 days').checked]).toEqual([true, true]);
});

it('shows what holds when a change was refused', async () => {
  const { host, control, press } = await open();
  // Replaces the first answer once the card is open. The store loses its relay before the error is
  // thrown, so only a card that reads the status again can show that.
  bridge.answer('webhook:remoteApprovalsConfigure', () => {
    stored = { ...stored, relayConnected: false };
    throw new Error('Connect the Orvane relay first (Tasks → Triggers).');
  });
  await press('Off');
  expect(TestBed.inject(PageStatus).message()?.text).toContain('Connect the Orvane relay first');
  // The switch stays off and is now disabled, since the reloaded status has no relay.
  expect([control('Off').checked, control('Off').disabled]).toEqual([false, true]);
  expect(control('1 day').checked).toBe(true);
  expect(host.textContent).toContain('which is not connected');
});
