/*
 * Tests the home page as a whole, with the real window providers and a fake bridge that answers
 * the IPC channels. Each test sets the answers it needs, opens the page with open() and waits for
 * text to appear. The answers in beforeEach describe an empty profile, and a test replaces only
 * those that matter to it. A table at the end checks the wording of ages by itself.
 */
import { TestBed } from '@angular/core/testing';

import { OPENED_FOLDER_WORKFLOW_ID } from '#shared/records/task';

import { timeAgo } from '../../kit/time/moment-text';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { windowProviders } from '../../shell/window-providers';
import HomeComponent from './home';

/**
 * Gives a fixed time that grows with the minute, so at(7) is newer than at(2) and the expected
 * order does not hang on the clock.
 */
const at = (minute: number) => new Date(Date.UTC(2027, 0, 1, 0, minute)).toISOString();
/**
 * Makes one task for each status, numbered from T0. Later ones are newer, so the last status given
 * belongs to the newest run.
 */
const tasks = (statuses: readonly string[]) =>
  statuses.map((status, index) => ({
    id: `T${index}`,
    name: `Task ${index}`,
    status,
    createdAt: at(index),
    updatedAt: at(index),
  }));

describe('HomeComponent', () => {
  let bridge: ReturnType<typeof installFakeBridge>;

  beforeEach(() => {
    // Clears what an earlier test stored, so that no choice made there carries over.
    localStorage.clear();
    bridge = installFakeBridge();
    TestBed.configureTestingModule({ providers: windowProviders });
    bridge.answer('task:list', () => []);
    bridge.answer('workflow:list', () => []);
    bridge.answer('workflow:pendingApprovals', () => []);
    bridge.answer('project:list', () => []);
    bridge.answer('knowledge:list', () => []);
    bridge.answer('onboarding:status', () => ({ progress: 'in_progress' }));
    for (const channel of ['metrics:dashboard', 'metrics:system', 'metrics:health'] as const) {
      bridge.answer(channel, () => null);
    }
  });
  afterEach(() => bridge.remove());

  // Creates a new component on each call, but with the services of the same TestBed. A second
  // open() in one test is thus like coming back to the page in the same window.
  async function open() {
    const fixture = TestBed.createComponent(HomeComponent);
    const element: HTMLElement = fixture.nativeElement;
    // Tries again until the text is there or the wait runs out. Runs of white space become one
    // blank, so line breaks in a template do not matter.
    const shows = (text: string) =>
      vi.waitFor(async () => {
        await fixture.whenStable();
        expect(element.textContent.replaceAll(/\s+/g, ' ')).toContain(text);
      });
    return { fixture, element, shows };
  }

  it('offers a first step while nothing has run', async () => {
    const { element, shows } = await open();
    await shows('Nothing has run yet');
    await shows('0 of 5 milestones achieved');
    expect(element.textContent).not.toMatch(/Needs your attention|Continue Working|Continue setup/);
    // With onboarding in progress, dismissing the panel is what makes showGettingStarted true and
    // brings up the link.
    element.querySelector<HTMLElement>('[aria-label="Dismiss getting started panel"]')?.click();
    await shows('Continue setup');
  });

  it('says what needs the user, and shows the newest runs', async () => {
    // Three failed tasks and four completed ones make the 3 and the 7 that are expected below.
    bridge.answer('task:list', () =>
      tasks(['FAILED', 'FAILED', 'FAILED', 'COMPLETED', 'COMPLETED', 'COMPLETED', 'COMPLETED']),
    );
    bridge.answer('workflow:pendingApprovals', () =>
      ['T1', 'T2'].map((taskId) => ({ taskId, expiresAt: Date.now() + 60_000 })),
    );
    // The first two are newer than any of the flows, at minutes 9 and 8, so they would lead the
    // list if they were not left out. The eight flows have no enabled flag and therefore read
    // Draft.
    bridge.answer('workflow:list', () => [
      { id: 'default-workflow', name: 'Built in', updatedAt: at(9) },
      { id: 'seed-wf-1', name: 'Came along', createdAt: at(8), updatedAt: at(8) },
      ...Array.from({ length: 8 }, (_, index) => ({
        id: `W${index}`,
        name: `Flow ${index}.`,
        version: '3',
        updatedAt: at(index),
      })),
    ]);
    const { element, shows } = await open();
    await shows('2 runs waiting for approval · 3 failed runs');
    await shows('View all 7 tasks');
    await shows('v3 · Draft');
    const items = [...element.querySelectorAll('qx-continue-working strong')].map(
      ({ textContent }) => textContent,
    );
    // Of flows 0 to 7 the newest six remain, newest first; 1 and 0 fall to the limit.
    expect(items).toEqual([7, 6, 5, 4, 3, 2].map((index) => `Flow ${index}.`));
  });

  it('folds the first steps once something was finished, until the user opens them', async () => {
    const [opened, done] = tasks(['COMPLETED', 'COMPLETED']);
    // This task is completed too, but its workflow marks it as an opened folder, so it must not
    // count as finished work.
    const folder = { ...opened, workflowId: OPENED_FOLDER_WORKFLOW_ID };
    bridge.answer('task:list', () => [folder]);
    const { element, shows } = await open();
    await shows('Nothing has run yet');
    // There is a way back to what a developer works on.
    const back = element.querySelector('qx-continue-working a');
    expect(back?.getAttribute('href')).toBe(`#/tasks/${folder.id}/workspace`);
    // Opening the page again with only the folder still shows the whole checklist.
    await (await open()).shows('Custom Applications');
    bridge.answer('task:list', () => [folder, done]);
    // The finished task arrives after this component was made. Its list stays open, because
    // whether to fold was settled at the start, but the fact is remembered for the next visit.
    const first = await open();
    await first.shows('Task 1');
    expect(first.element.textContent).toContain('Custom Applications');
    // This component finds work already finished and begins folded.
    const again = await open();
    await again.shows('Getting Started');
    expect(again.element.textContent).not.toContain('Custom Applications');
    // Expanding is remembered as well, so the next open() shows the list in spite of the finished
    // task.
    again.element.querySelector<HTMLElement>('[aria-label="Expand checklist"]')?.click();
    await again.shows('Custom Applications');
    await (await open()).shows('Custom Applications');
  });

  it('does not call everything reachable when the agent does not answer', async () => {
    // The network answers here, so only the failed provider test can turn the result to false.
    bridge.answer('metrics:checkConnectivity', () => true);
    bridge.answer('provider:list', () => [
      {
        id: 'P1',
        providerName: 'CUSTOM',
        baseUrl: 'http://127.0.0.1:11411/v1',
        active: true,
        models: [],
        modelClassifications: {},
      },
    ]);
    bridge.answer('provider:test', () => ({ ok: false, message: 'Wrong key.' }));
    const { element, shows } = await open();
    await shows('System Health');
    element.querySelector<HTMLElement>('[aria-label="Check connectivity"]')?.click();
    await shows('Connectivity issue detected');
    // The name of the agent comes from the host and port of its address. It runs straight into
    // Failed because textContent puts nothing between two elements.
    await shows('127.0.0.1:11411Failed');
  });
});

// Each row gives an age in seconds and its text; 26 * 3600 is 26 hours and must read as yesterday.
it.each([
  [30, 'just now'],
  [5 * 60, '5 min ago'],
  [3 * 3600, '3 h ago'],
  [26 * 3600, 'yesterday'],
  [3 * 86_400, '3 days ago'],
])('tells %i seconds as "%s"', (seconds, text) => {
  // A fixed moment is passed as the second argument, so the age is exactly the given seconds.
  const now = Date.UTC(2027, 5, 20);
  expect(timeAgo(new Date(now - seconds * 1000).toISOString(), now)).toBe(text);
});
