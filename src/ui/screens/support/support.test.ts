/*
 * Tests the support screen as a user meets it: the real component runs against a fake bridge that
 * answers IPC channels and records what was sent. The helpers open the screen, press controls by
 * name and type into the dialog. The tests then compare the visible text and the recorded
 * payloads.
 */
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';

import type { SupportTicket } from '#shared/records/support-ticket';

import { findControl, shownToasts } from '../../services/window.fixture';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { windowProviders } from '../../shell/window-providers';
import SupportComponent from './support';
import { attachmentName, fileSizeText } from './ticket-words';

const ticket = (facts: Partial<SupportTicket> = {}): SupportTicket => ({
  id: '8d3f-01ac-77',
  title: 'Nothing is exported',
  status: 'OPEN',
  category: 'BUG',
  ...facts,
});

let bridge: ReturnType<typeof installFakeBridge>;
let tickets: SupportTicket[];
let isSignedIn: boolean;
// Starts each test from the same state. The answers for session and tickets are functions that
// read the variables when called, so a test can change those before it opens the screen.
beforeEach(() => {
  localStorage.clear();
  bridge = installFakeBridge();
  tickets = [ticket()];
  isSignedIn = true;
  bridge.answer('session:status', () => ({ signedIn: isSignedIn, displayName: 'Ada' }));
  bridge.answer('support:getProductReview', () => null);
  // The totals are fixed and the rows are the same for any page, so a range such as “11–20 of 25”
  // comes from the page the store is on.
  bridge.answer('support:listTickets', () => ({
    items: tickets,
    totalItems: 25,
    totalPages: 3,
  }));
  bridge.accept('support:submitRating', 'support:submitProductReview');
  TestBed.configureTestingModule({ providers: [windowProviders, provideRouter([])] });
});
afterEach(() => bridge.remove());

/**
 * Waits 20 ms of real time, so that pending promises and rendering can finish.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve, 20));
const dialog = () => document.querySelector('.qx-dialog');
/**
 * Searches the whole body, because dialogs are rendered outside the element of the screen. It
 * retries until the text is there, with runs of white space reduced to one blank.
 */
const says = (text: string) =>
  vi.waitFor(() => expect(document.body.textContent.replace(/\s+/g, ' ')).toContain(text));

async function open() {
  const fixture = TestBed.createComponent(SupportComponent);
  const page: HTMLElement = fixture.nativeElement;
  const text = () => page.textContent.replace(/\s+/g, ' ');
  // Ready means that “New ticket” is shown with no “Loading your” after it. The lookahead relies
  // on the white space being collapsed, since a dot does not match a line break.
  await vi.waitFor(() => expect(text()).toMatch(/New ticket(?!.*Loading your)/));
  return { fixture, text };
}

async function press(name: string) {
  const control = await vi.waitFor(() => findControl(name));
  control.click();
  await settle();
}

async function type(selector: string, text: string) {
  const field = dialog()?.querySelector<HTMLInputElement>(selector);
  if (!field) throw new Error(`There is no ${selector}.`);
  // Setting the value raises no event by itself, so the input event is sent by hand for the
  // component to notice.
  field.value = text;
  field.dispatchEvent(new Event('input', { bubbles: true }));
  await settle();
}

it('shows the tickets in pages, and starts over when a filter changes', async () => {
  const { text } = await open();
  // The reference is made of the first eight characters of the id, without its dashes.
  expect(text()).toContain('#8d3f01ac');
  expect(text()).toContain('1–10 of 25');
  expect(bridge.payloadsOf('support:markSeen')).toHaveLength(1);
  await press('Next');
  await says('11–20 of 25');
  // The first press sets the filter and the second lifts it. The third request below is back on
  // page 0 although the user was on page 1, and the fourth has no status again.
  await press('Waiting on you');
  await press('Waiting on you');
  expect(bridge.payloadsOf('support:listTickets')).toEqual([
    { page: 0, size: 10 },
    { page: 1, size: 10 },
    { status: 'WAITING_ON_USER', page: 0, size: 10 },
    { page: 0, size: 10 },
  ]);
});

it('never calls a failure an empty list, and keeps the list when only a refresh fails', async () => {
  const { text } = await open();
  bridge.answer('support:listTickets', () => {
    throw new Error('The service is away.');
  });
  // The unread event starts a background read, whose failure must leave the rows alone. Pressing
  // Next afterwards is a read in the foreground, so there the same failure has to be shown.
  bridge.tell('event:support-unread', { unread: 2 });
  await settle();
  expect(text()).toContain('Nothing is exported');
  await press('Next');
  await says('The service is away.');
  expect(text()).not.toContain('You have not raised anything yet');
});

describe('a new ticket', () => {
  it('goes out once, with its files, and stays written when it fails', async () => {
    await open();
    await press('New ticket');
    bridge.answer('support:attachCapture', (file) => {
      const { name } = Object(file);
      return { path: `/kept/${name}`, name, size: 1 };
    });
    // Six files against a limit of five, so the last one must be refused with a sentence of its
    // own.
    const files = [1, 2, 3, 4, 5, 6].map((index) => new File(['x'], `${index}.png`));
    // The file list is put on a plain event as a property, so no real drag is needed.
    const drop = Object.assign(new Event('drop', { bubbles: true }), { dataTransfer: { files } });
    dialog()?.querySelector('textarea')?.dispatchEvent(drop);
    await says('6.png was not attached — a ticket takes at most 5 files.');
    await press('Remove 1.png');
    await type('input[maxlength]', ' Export ');
    // The description is still empty, so nothing may be sent.
    await press('Send ticket');
    expect(bridge.payloadsOf('support:createTicket')).toEqual([]);

    await type('textarea', 'Nothing happens. ');
    bridge.answer('support:createTicket', () => {
      throw new Error('Could not reach the managed relay.');
    });
    await press('Send ticket');
    await says('Could not reach the managed relay.');

    // Keeps the request open until the test calls finish, which gets its real function only when
    // the channel is asked.
    let finish = () => {};
    bridge.answer(
      'support:createTicket',
      () => new Promise((resolve) => (finish = () => resolve(ticket()))),
    );
    await press('Send ticket');
    // Neither this press nor Cancel may have an effect while the ticket is on its way.
    await press('Sending…');
    await press('Cancel');
    expect(dialog()).not.toBeNull();
    finish();
    await vi.waitFor(() => expect(dialog()).toBeNull());
    // The first payload belongs to the failed attempt and is skipped. A single one must remain,
    // which shows that pressing “Sending…” sent nothing more; its texts are trimmed and the
    // removed file is gone.
    expect(bridge.payloadsOf('support:createTicket').slice(1)).toEqual([
      {
        title: 'Export',
        category: 'BUG',
        description: 'Nothing happens.',
        includeDiagnostics: true,
        attachmentPaths: ['/kept/2.png', '/kept/3.png', '/kept/4.png', '/kept/5.png'],
      },
    ]);
    expect(shownToasts()[0]).toContain('Ticket #8d3f01ac raised');
  });

  it('waits for the restart that signing in brings', async () => {
    isSignedIn = false;
    bridge.answer('session:signIn', () => ({ outcome: 'ready' }));
    bridge.answer('session:switchQuestion', () => null);
    bridge.answer('session:enter', () => {
      bridge.tell('event:profile-switching', { profile: 'account', email: 'ada@example.org' });
      return { signedIn: true };
    });
    const { fixture } = await open();
    const kinds = [...fixture.nativeElement.querySelectorAll('.kinds button')];
    // Picks the second kind of ticket, which is expected to be remembered until after the restart.
    kinds[1].click();
    await settle();
    // Signing in announces a change of profile, so the dialog must not open in the window that is
    // about to go.
    expect(dialog()).toBeNull();
    fixture.destroy();

    // Plays the restarted window with a fresh injector, while the bridge and localStorage stay as
    // they were. The dialog must then open without a press, with the texts for a wish.
    isSignedIn = true;
    TestBed.resetTestingModule();
    TestBed.configureTestingModule({ providers: [windowProviders, provideRouter([])] });
    await open();
    await says('What would you like?');
  });

  it('is not opened when the user does not sign in', async () => {
    isSignedIn = false;
    bridge.answer('session:signIn', () => ({ outcome: 'cancelled' }));
    await open();
    await press('New ticket');
    expect(dialog()).toBeNull();
  });
});

describe('a ticket', () => {
  async function openTicket(facts: Partial<SupportTicket>) {
    // Set before the screen opens, because the list is read at that time.
    tickets = [ticket(facts)];
    bridge.answer('support:listMessages', () => [
      { id: '1', content: 'Hello', createdAt: '2027-01-01', fromStaff: true, authorName: null },
    ]);
    await open();
    document.querySelector<HTMLElement>('qx-ticket-list button')?.click();
    await says('Hello');
  }

  // Each row holds the facts of a ticket, a text the dialog must show and one it must not. Replies
  // end when comments are not allowed or the ticket is rejected; a closed ticket asks for feedback
  // instead.
  it.each([
    [{}, 'Reply', 'Send feedback'],
    [{ commentsAllowed: false }, 'Replies are closed on this ticket.', 'Send feedback'],
    [{ status: 'REJECTED' as const }, 'Replies are closed on this ticket.', 'Send feedback'],
    [{ status: 'CLOSED' as const }, 'Send feedback', 'Replies are closed'],
  ])('with %j offers what fits', async (facts, shown, hidden) => {
    await openTicket(facts);
    expect(dialog()?.textContent).toContain('Orvane Support');
    expect(dialog()?.textContent).toContain(shown);
    expect(dialog()?.textContent).not.toContain(hidden);
  });

  it('takes a reply, and has the list read again', async () => {
    await openTicket({});
    bridge.answer('support:reply', (reply) => ({ id: '2', createdAt: '', ...Object(reply) }));
    await type('textarea', ' More ');
    await press('Reply');
    await says('More');
    // Counted after the reply, so the one further request can only come from closing the dialog.
    const before = bridge.payloadsOf('support:listTickets').length;
    await press('Close');
    await vi.waitFor(() =>
      expect(bridge.payloadsOf('support:listTickets')).toHaveLength(before + 1),
    );
  });

  it('is rated once', async () => {
    await openTicket({ status: 'RESOLVED' });
    await press('Send Feedback');
    // Without a star chosen, nothing may be sent.
    expect(bridge.payloadsOf('support:submitRating')).toEqual([]);
    await press('4 out of 5 — Good');
    await press('Send Feedback');
    expect(bridge.payloadsOf('support:submitRating')).toEqual([
      { id: '8d3f-01ac-77', score: 4, ces: null, comment: null },
    ]);
    await says('Your feedback');
    // Once sent, the stars stay visible but can no longer be pressed.
    expect(findControl('2 out of 5 — Not great')).toHaveProperty('disabled', true);
  });
});

it('keeps the rating of Orvane, and lets the user change it', async () => {
  // Replaced before the screen opens, because the rating card asks for the review in its
  // constructor.
  bridge.answer('support:getProductReview', () => ({ score: 2, comment: 'Slow' }));
  const { text } = await open();
  expect(text()).toContain('Needs a lot of work — “Slow”');
  await press('Change');
  await press('5 out of 5 — Excellent');
  await press('Update rating');
  // Only the stars were changed, yet the comment goes along, because editing starts from a copy of
  // the stored review.
  expect(bridge.payloadsOf('support:submitProductReview')).toEqual([{ score: 5, comment: 'Slow' }]);
  await says('You rated Orvane 5/5');
});

it('names files as the user does', () => {
  const id = '9f1c2d3e-1111-2222-3333-444455556666_';
  expect(attachmentName(`https://x.example/${id}my%20screen.png`)).toBe('my screen.png');
  // A lone percent sign is not valid URL encoding, so the name has to come through unchanged
  // instead of failing.
  expect(attachmentName(`https://x.example/${id}100%.png`)).toBe('100%.png');
  // 1536 bytes are 1.5 KB and round up to 2. One byte below a megabyte still counts in KB, which
  // gives 1024 KB.
  expect([1023, 1536, 1_048_575, 1_048_576].map(fileSizeText)).toEqual([
    '1023 B',
    '2 KB',
    '1024 KB',
    '1.0 MB',
  ]);
});
