/*
 * Tests the apps screen as a user meets it, with a fake bridge in place of the real services. The
 * answers are set before open() creates the component, because its constructor starts loading at
 * once. The tests then go by visible names, toasts and router calls, not by the component's
 * members. A last test outside the suite checks the colours and initials of avatars without any
 * component.
 */
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';

import { layOutLists } from '../../kit/list/list-view.fixture';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { findControl, shownToasts } from '../../services/window.fixture';
import { windowProviders } from '../../shell/window-providers';
import AppsComponent from './apps';
import { getAppGradient, initialsOf } from './list/app-avatar';

/**
 * An app that can be run as it is: enabled, with the form f and the workflow w that the bridge
 * answers. A test passes in more only what it wants different.
 */
const app = (id: string, more: object = {}) => ({
  id,
  name: `App ${id}`,
  description: '',
  workflowId: 'w',
  formId: 'f',
  category: null,
  enabled: true,
  formFields: [
    { id: 'who', key: 'who', label: 'Who', type: 'text', required: false, width: 'full' },
  ],
  formLayout: null,
  previewMode: 'default',
  previewFormat: 'auto',
  updatedAt: '2027-01-01T00:00:00.000Z',
  ...more,
});

describe('qx-apps', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  // Reset before each test and read by the answer to apps:list when it is called.
  let apps: ReturnType<typeof app>[];
  // Undoes what layOutLists() changed, so it has to be called after each test.
  let takeBackHeight: () => void;
  beforeEach(() => {
    // Settings kept in the browser would otherwise carry over from one test to the next.
    localStorage.clear();
    takeBackHeight = layOutLists();
    bridge = installFakeBridge();
    // Three of the four have one reason each not to run. App d has two, being disabled and tied to
    // a workflow that is not in the list, so it also shows which reason is told.
    apps = [
      app('a', { category: 'c' }),
      app('b', { workflowId: 'off' }),
      app('c', { formId: null }),
      app('d', { enabled: false, workflowId: 'gone' }),
    ];
    bridge.answer('apps:list', () => apps);
    bridge.answer('apps:forms:list', () => [{ id: 'f', name: 'Onboarding', enabled: true }]);
    bridge.answer('apps:categories:list', () => [{ id: 'c', name: 'Finance' }]);
    bridge.answer('apps:runStats', () => []);
    bridge.answer('workflow:list', () => [
      { id: 'w', name: 'Work', enabled: true },
      { id: 'off', name: 'Off', enabled: false },
    ]);
  });
  afterEach(() => {
    takeBackHeight();
    bridge.remove();
  });

  // Called by a test after its own answers are in place. It hands out helpers instead of the
  // fixture, and names() reads the page anew at every call.
  async function open() {
    TestBed.configureTestingModule({ providers: [...windowProviders, provideRouter([])] });
    const fixture = TestBed.createComponent(AppsComponent);
    const page: HTMLElement = fixture.nativeElement;
    // Attached to the document, as things are also looked up there and not only below the
    // component.
    document.body.append(page);
    // There are no routes here, so a real navigation would be rejected. The spy also records where
    // the screen wanted to go.
    vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
    const settle = async () => {
      // Lets answers and short timers run first; only then does it ask Angular whether it is
      // stable.
      await new Promise((resolve) => setTimeout(resolve, 20));
      await fixture.whenStable();
    };
    await settle();
    return {
      page,
      settle,
      names: () => [...page.querySelectorAll('.name')].map(({ textContent }) => textContent.trim()),
      async click(name: string) {
        // Tries again until the control is there, since lists and chips may show up later than the
        // first settling.
        (await vi.waitFor(() => findControl(name))).click();
        await settle();
      },
    };
  }

  it('says what keeps an app from running', async () => {
    const { click } = await open();
    for (const id of ['b', 'c', 'd']) await click(`Run App ${id}`);
    // The order is that of the clicks. For App d the disabled app is named and not its missing
    // workflow.
    expect(shownToasts()).toEqual([
      expect.stringContaining('Enable the linked workflow before running this app.'),
      expect.stringContaining('Choose a valid form before running this app.'),
      expect.stringContaining('Enable this app before running it.'),
    ]);
    // A refused run must not leave a dialog open either.
    expect(document.querySelector('cdk-dialog-container')).toBeNull();
  });

  it('runs an app in a new chat of the assistant', async () => {
    const { click } = await open();
    await click('Run App a');
    expect(TestBed.inject(Router).navigate).toHaveBeenCalledWith(['/assistant'], {
      queryParams: { app: 'a', newChat: 1 },
    });
  });

  it('finds apps by the names of their forms, and by category', async () => {
    const { page, names, click, settle } = await open();
    const search = page.querySelector('input');
    // Written in odd case on purpose: the search has to find "Onboarding" regardless of case.
    if (search) search.value = 'onBoarding';
    search?.dispatchEvent(new Event('input'));
    await settle();
    // App c has no form and drops out, while the disabled App d stays.
    expect(names()).toEqual(['App a', 'App b', 'App d']);
    // The chip carries its count: one app is in Finance. Its filter joins the search and does not
    // replace it.
    await click('Finance 1');
    expect(names()).toEqual(['App a']);
  });

  it('keeps the apps when something could not be read', async () => {
    // Replaces the answer from beforeEach, and must come before open(), which loads straight away.
    bridge.answer('apps:forms:list', () => {
      throw new Error('No.');
    });
    const { page, names } = await open();
    expect(names()).toHaveLength(4);
    expect(page.textContent).toContain('Some forms, categories, or workflows could not be');
  });

  it('counts the runs again once they have been quiet', async () => {
    await open();
    // Opening the screen has already asked once or more, so only the difference counts.
    const before = bridge.payloadsOf('apps:runStats').length;
    // Faked only after open(), whose settling waits on a real timer and would hang otherwise.
    vi.useFakeTimers();
    try {
      for (const source of ['app', 'app', 'manual']) {
        bridge.tell('event:task-updated', Object({ id: 't', status: 'COMPLETED', source }));
        // The events come 300 ms apart, too close for a count in between. The full second after
        // the last one lets the single reload happen.
        vi.advanceTimersByTime(300);
      }
      vi.advanceTimersByTime(1000);
    } finally {
      // In finally, so that a failure here does not leave later tests with a stopped clock.
      vi.useRealTimers();
    }
    expect(bridge.payloadsOf('apps:runStats')).toHaveLength(before + 1);
  });
});

// Pins the colours to names, so an app keeps its look. Colours and names are paired by position,
// and the empty name has a colour as well.
it('gives an app the colours and letters of its name', () => {
  const names = ['', 'abc', 'Task Tracker', 'Delete Task'];
  const colours = ['59, 130, 246', '139, 92, 246', '245, 158, 11', '244, 63, 94'];
  for (const [index, name] of names.entries()) {
    const element = document.createElement('i');
    element.style.background = getAppGradient(name);
    expect(element.style.background).toContain(colours[index]);
  }
  // At most two letters, in upper case: "2nd «Office»" gives 2O because the quotation mark is
  // passed over, and a name without letters or digits gives nothing.
  expect(['Task Tracker', 'one', '2nd «Office»', '…'].map(initialsOf)).toEqual([
    'TT',
    'O',
    '2O',
    '',
  ]);
});
