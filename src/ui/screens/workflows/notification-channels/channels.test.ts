/*
 * Tests the notification destinations from the plain functions up to the whole page. The first
 * cases call the checks, the conversion and the merge directly, with drafts built from two
 * samples. The others put a fake bridge in place of the window's and answer its settings calls,
 * then drive the editing service or the rendered component. Those must install the bridge before
 * they create anything that loads settings, and remove it at the end.
 */
import { TestBed } from '@angular/core/testing';

import { ToastService } from '../../../services/toast';
import { UnsavedEdits } from '../../../services/unsaved-edits';
import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { windowProviders } from '../../../shell/window-providers';
import {
  type ChannelDrafts,
  draftsOf,
  newEmail,
  newWebhook,
  updateOf,
  withAddedElsewhere,
} from './channel-drafts';
import { ChannelEditing } from './channel-editing';
import { checkChannels } from './check-channels';
import WorkflowNotificationChannelsComponent from './workflow-notification-channels';

/**
 * Complete but for a password: `newEmail` leaves that empty with `hasPassword` false, so this
 * sample alone fails the check while it is enabled.
 */
const email = { ...newEmail(), name: 'Mail', host: 'h', username: 'u', from: 'f', to: 't' };
const webhook = { ...newWebhook(), name: 'Hook', url: 'https://example.test/hook' };

// Each row has the drafts and a part of the expected message, or undefined where they must pass.
// In the second row, " mail " clashes with "Mail" because names are trimmed and lowercased, and
// the clash is reported before the missing password. The rows with an inactive destination show
// that an empty port passes there while 70000 does not.
it.each<[Partial<ChannelDrafts>, string | undefined]>([
  [{ emails: [{ ...email, password: 'p' }], webhooks: [webhook] }, undefined],
  [{ emails: [email], webhooks: [{ ...webhook, name: ' mail ' }] }, 'names must be unique'],
  [{ emails: [{ ...email, host: ' ' }] }, '"Mail" needs an SMTP host'],
  [{ emails: [email] }, 'Enter the SMTP password for "Mail".'],
  [{ emails: [{ ...email, port: '' }] }, 'valid SMTP port'],
  [{ emails: [{ ...email, port: '', enabled: false }] }, undefined],
  [{ emails: [{ ...email, port: '70000', enabled: false }] }, 'valid SMTP port'],
  [{ webhooks: [{ ...webhook, name: '' }] }, 'Every webhook destination needs a name.'],
  [{ webhooks: [{ ...webhook, url: '' }] }, 'Enter the webhook URL for "Hook".'],
  [{ webhooks: [{ ...webhook, url: '', hasUrl: true }] }, undefined],
  [{ webhooks: [{ ...webhook, url: 'ftp://example.test' }] }, 'valid HTTP(S) webhook URL'],
  [{ webhooks: [{ ...webhook, url: 'nonsense', enabled: false }] }, undefined],
])('checks destinations before they are saved (%#)', (drafts, failure) => {
  const found = checkChannels({ emails: [], webhooks: [], ...drafts });
  if (failure === undefined) expect(found).toBeUndefined();
  else expect(found).toContain(failure);
});

it('sends a secret only when one was typed', () => {
  const stored = draftsOf({
    email: null,
    slack: null,
    emailProviders: [{ ...email, port: 25, hasPassword: true }],
    webhookProviders: [{ ...webhook, hasUrl: true }],
  });
  // The trip through JSON drops keys whose value is undefined, which is how an untouched secret is
  // left out. On the object itself, `password` would still be listed as a key.
  const sent = JSON.parse(JSON.stringify(updateOf(stored)));
  expect(sent.emailProviders[0]).toMatchObject({ port: 25, name: 'Mail' });
  expect(Object.keys(sent.emailProviders[0])).not.toContain('password');
  expect(Object.keys(sent.webhookProviders[0])).not.toContain('url');
  // An empty port reads as 0 and so falls back to 587.
  const typed = updateOf({ emails: [{ ...email, port: '', password: 'new' }], webhooks: [] });
  expect(typed.emailProviders[0]).toMatchObject({ port: 587, password: 'new' });
});

it('saves nothing before the destinations have loaded', async () => {
  const bridge = installFakeBridge();
  // A failed load leaves `loadError` set, so the `save` below has to return before it sends
  // anything.
  bridge.answer('settings:get', () => {
    throw new Error('The database is locked.');
  });
  TestBed.configureTestingModule({ providers: [...windowProviders, ChannelEditing] });
  const editing = TestBed.inject(ChannelEditing);
  await editing.load();
  await editing.save();
  expect(bridge.payloadsOf('settings:update')).toEqual([]);
  expect(TestBed.inject(ToastService).toasts()).toMatchObject([
    { title: 'Notification channels unavailable', body: 'The database is locked.' },
  ]);

  // The same instance must recover: a load that succeeds clears the error, and then even empty
  // lists are sent, exactly once.
  bridge.answer('settings:get', () => ({ emailProviders: [], webhookProviders: [] }));
  bridge.answer('settings:update', () => ({ emailProviders: [], webhookProviders: [] }));
  await editing.load();
  await editing.save();
  expect(bridge.payloadsOf('settings:update')).toHaveLength(1);
  bridge.remove();
});

it('leads to what is missing, and loses nothing that was typed without a question', async () => {
  const bridge = installFakeBridge();
  bridge.answer('settings:get', () => ({ emailProviders: [], webhookProviders: [] }));
  TestBed.configureTestingModule({ providers: windowProviders });
  const fixture = TestBed.createComponent(WorkflowNotificationChannelsComponent);
  const element: HTMLElement = fixture.nativeElement;
  // An element can take focus only while it is in the document, and the test reads
  // `document.activeElement` later.
  document.body.append(element);
  const press = async (label: string) => {
    const buttons = [...element.querySelectorAll('button')];
    // A label that matches no button presses nothing, so a renamed button shows up only in the
    // expectations further down.
    buttons.find(({ textContent }) => textContent.trim() === label)?.click();
    await fixture.whenStable();
  };
  await fixture.whenStable();
  const edits = TestBed.inject(UnsavedEdits);
  // With nothing edited the answer is a plain true. Once a draft was added it is a promise, since
  // the user has to be asked first.
  expect(edits.mayGoTo('/home')).toBe(true);
  await press('Add email');
  await press('Save channels');
  // The new email has no host, so saving is refused and the focus should land on that field, known
  // here by its placeholder.
  const missing = document.activeElement;
  expect(missing).toHaveProperty('placeholder', 'smtp.example.com');
  expect(edits.mayGoTo('/home')).toBeInstanceOf(Promise);
  element.remove();
  bridge.remove();
});

it('keeps what another window added, and removes only what the user removed', () => {
  const kept = { ...webhook, id: 'kept' };
  const removed = { ...webhook, id: 'removed' };
  const added = { ...webhook, id: 'added' };
  const channels = (...webhooks: ChannelDrafts['webhooks']): ChannelDrafts => ({
    emails: [],
    webhooks,
  });
  // The edited list lacks "removed" while the known one has it, so the user took it out. "added"
  // is stored but not known, so it came from elsewhere and must stay.
  const edited = channels(kept);
  const known = channels(kept, removed);
  const stored = channels(kept, removed, added);
  expect(withAddedElsewhere(edited, known, stored)).toEqual(channels(kept, added));
});
