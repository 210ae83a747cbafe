/*
 * Renders the real screen against a fake bridge and checks what the user sees and what goes over
 * the channels. Before each test the bridge gets a list of four linked boards; a test may replace
 * an answer before or after it opens the screen, and the next call on that channel gets the new
 * one. Opening waits for the first load, so the tests start from a filled list.
 */
import { TestBed } from '@angular/core/testing';
import { Router, provideRouter } from '@angular/router';

import type { DashboardSummary } from '#shared/records/dashboard';

import { layOutLists } from '../../kit/list/list-view.fixture';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { findControl, shownToasts } from '../../services/window.fixture';
import { windowProviders } from '../../shell/window-providers';
import DashboardsComponent from './dashboards';

/**
 * One widget and two sections by default, so a board counts as used unless a test says otherwise.
 */
const board = (id: string, more: Partial<DashboardSummary> = {}) => ({
  id,
  name: `Board ${id}`,
  description: '',
  category: 'Finance',
  widgetCount: 1,
  sectionCount: 2,
  showInDashboardList: false,
  subDashboardIds: [],
  parentDashboardIds: [],
  updatedAt: '2027-01-01T00:00:00.000Z',
  ...more,
});

describe('qx-dashboards', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  let takeBackHeight: () => void;
  beforeEach(() => {
    takeBackHeight = layOutLists();
    bridge = installFakeBridge();
    // Covers each kind of link: "inner" is reached through its parent only, "shown" has a parent
    // but asks to be listed too, and "gone" is an id without a record.
    bridge.answer('dashboards:list', () => [
      board('a', { subDashboardIds: ['inner', 'shown', 'gone'] }),
      board('inner', { parentDashboardIds: ['a'], description: 'One region' }),
      board('shown', { parentDashboardIds: ['a'], showInDashboardList: true, category: 'Alpha' }),
      board('b', { category: 'General' }),
    ]);
  });
  // Undoes both set-ups, so that neither the list layout nor the bridge reaches the next test.
  afterEach(() => {
    takeBackHeight();
    bridge.remove();
  });

  async function open() {
    TestBed.configureTestingModule({ providers: [...windowProviders, provideRouter([])] });
    const fixture = TestBed.createComponent(DashboardsComponent);
    const page: HTMLElement = fixture.nativeElement;
    document.body.append(page);
    // There are no routes, so a real navigation would fail. The stub resolves instead and records
    // the target.
    const navigate = vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
    // Gives timers and bridge answers 20 ms to arrive, then waits until Angular has rendered what
    // they changed.
    const settle = async () => {
      await new Promise((resolve) => setTimeout(resolve, 20));
      await fixture.whenStable();
    };
    await settle();
    return {
      page,
      settle,
      navigate,
      // Reads the page anew at each call, so the same function serves before and after a change.
      names: () => [...page.querySelectorAll('.name')].map(({ textContent }) => textContent.trim()),
      chips: () =>
        [...page.querySelectorAll('qx-filter-chips [aria-pressed]')].map(({ textContent }) =>
          textContent.trim(),
        ),
    };
  }

  it('leaves out what others lead to, and finds them by it', async () => {
    const { page, settle, names, chips } = await open();
    expect(names()).toEqual(['Board a', 'Board shown', 'Board b']);
    expect(chips()).toEqual(['All 3', 'General 1', 'Finance 1', 'Alpha 1']);
    // Board a lists three ids, yet one counts: "shown" stands in the list itself and "gone" does
    // not exist.
    expect(page.textContent).toContain('1 sub-dashboard');
    const search = page.querySelector('input');
    if (search) search.value = 'one REGION';
    search?.dispatchEvent(new Event('input'));
    // Tries again until the list has followed the input. The text stands only in the description
    // of "inner", in other case, so its parent is what must remain.
    await vi.waitFor(async () => {
      await settle();
      expect(names()).toEqual(['Board a']);
    });
  });

  it('offers the samples until all of them are there', async () => {
    const { page, settle } = await open();
    // Replaced after the first load, so the sample board appears only when the screen reads the
    // list again.
    bridge.answer('dashboards:list', () => [board('seed-demo-earthquakes')]);
    // The first round reports a failure and must leave the button in place, or the second round
    // could not find it. The second has no failures, and after it the button is gone.
    for (const failures of [['The sample database could not be created.'], []]) {
      bridge.answer('dashboards:installSamples', () => ({
        dashboards: 1,
        connectors: 6,
        failures,
      }));
      findControl('Sample dashboards').click();
      await settle();
    }
    expect(shownToasts().join()).toContain('could not be created');
    expect(page.textContent).not.toContain('Sample dashboards');
  });

  it('opens a new dashboard that was left untouched again', async () => {
    const name = 'New Operations Dashboard';
    // The name a new dashboard gets, no widgets and a single section: together these mark a board
    // that nobody has worked on.
    bridge.answer('dashboards:list', () => [
      board('untouched', { name, widgetCount: 0, sectionCount: 1 }),
    ]);
    const { navigate } = await open();
    findControl('New Dashboard').click();
    await vi.waitFor(() =>
      expect(navigate).toHaveBeenCalledWith(['/dashboards', 'untouched', 'edit']),
    );
    // Nothing was stored, so the click led to the existing board and made no second one.
    expect(bridge.payloadsOf('dashboards:upsert')).toEqual([]);
  });

  it('opens a new dashboard in the editor, and says why there is none', async () => {
    // Answers with the definition it was sent, as if it had been stored. Object() only lets the
    // untyped payload be read.
    bridge.answer('dashboards:upsert', (payload) => Object(payload).definition);
    const { navigate, settle } = await open();
    findControl('New Dashboard').click();
    await vi.waitFor(() => expect(navigate).toHaveBeenCalled());
    const [{ definition }] = bridge.payloadsOf('dashboards:upsert').map(Object);
    expect(definition.name).toBe('New Operations Dashboard');
    // The id is made on this side of the bridge, so the test takes it from the payload rather than
    // expecting a fixed one.
    expect(navigate).toHaveBeenCalledWith(['/dashboards', definition.id, 'edit']);

    bridge.answer('dashboards:upsert', () => {
      throw new Error('The disk is full.');
    });
    // Lets the first creation finish before the button is pressed again.
    await settle();
    findControl('New Dashboard').click();
    await vi.waitFor(() => expect(shownToasts().join()).toContain('The disk is full.'));
  });
});
