/*
 * Defines three states of the remote approvals card, each as a canned status answer laid over one
 * shared base: switched on, without a relay, and with a last error.
 */
import { stored } from '../settings.looks.mjs';

export { stored };

const status = {
  enabled: true,
  relayConnected: true,
  windowHours: 24,
  forwardToChannels: false,
  lastSentAt: '2027-03-05T12:48:00.000Z',
  lastError: null,
  waiting: 2,
};
/**
 * Only the fields that differ are given; the spread puts them over the base.
 */
const look = (change) => ({
  answers: { 'webhook:remoteApprovalsStatus': () => ({ ...status, ...change }) },
  // Brings the card into view, wherever it stands on the settings page.
  act: (page) => page.locator('qx-remote-approvals-card').scrollIntoViewIfNeeded(),
});

export const address = '/settings';

export const looks = {
  on: look({}),
  disconnected: look({ enabled: false, relayConnected: false, lastSentAt: null, waiting: 0 }),
  failed: look({ lastError: 'Could not reach the managed relay (ECONNREFUSED).' }),
};
