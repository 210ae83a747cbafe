/*
 * Runs the dashboard editor through the router with a fake bridge that answers its requests, and
 * judges it by the page, the address, the toasts and the payloads that reached the bridge. Before
 * a test the bridge gets an answer per channel; a test may replace one before it calls open(),
 * which creates the page and hands back the helpers that act on it. The helpers that click, type
 * or press end with settle(), so that an expectation reads the page after the editor has reacted.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { findControl, shownToasts } from '../../../services/window.fixture';
import { windowProviders } from '../../../shell/window-providers';
// Loaded on demand, which takes its time on a busy machine.
import './dashboard-editor';

/**
 * Both widgets lie in section a and come without a layout, so the widths that the tests see are
 * the editor's own. The parent p is here because its name turns up in the toast after a save.
 */
const stored = {
  id: 'd1',
  name: 'Sales',
  parentDashboards: [{ id: 'p', name: 'Everything' }],
  subDashboards: [],
  sections: [
    { id: 'a', title: 'Top' },
    { id: 'b', title: 'Rest' },
  ],
  widgets: ['one', 'two'].map((id) => ({ id, type: 'kpi', title: id, sectionId: 'a' })),
  updatedAt: '2027-01-01T00:00:00.000Z',
};

describe('qx-dashboard-editor', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  beforeEach(() => {
    bridge = installFakeBridge();
    bridge.answer('dashboards:get', () => stored);
    bridge.answer('dashboards:queryData', () => ({ type: 'scalar', value: 7, metrics: [] }));
    // Gives back the definition it was sent, as if it had been stored unchanged.
    bridge.answer('dashboards:upsert', (payload) => Object(payload).definition);
    bridge.answer('dashboards:list', () => []);
    bridge.answer('marketplace:sourceLockInfo', () => null);
  });
  afterEach(() => bridge.remove());

  async function open(address = '/dashboards/d1/edit') {
    TestBed.configureTestingModule({ providers: windowProviders });
    const harness = await RouterTestingHarness.create(address);
    const page = harness.routeNativeElement as HTMLElement;
    // The pause of 5 ms lets answers of the bridge come in first; whenStable() then waits for what
    // Angular still has to do.
    const settle = async () => {
      await new Promise((resolve) => setTimeout(resolve, 5));
      await harness.fixture.whenStable();
    };
    await settle();
    return {
      page,
      settle,
      router: TestBed.inject(Router),
      tiles: () => [...page.querySelectorAll('qx-widget-tile')].map(({ ariaLabel }) => ariaLabel),
      async click(name: string) {
        // Tries again as long as findControl() throws, since a dialog or a toast may open late.
        (await vi.waitFor(() => findControl(name))).click();
        await settle();
      },
      async type(label: string, text: string) {
        const field = findControl(label);
        if (field instanceof HTMLInputElement) field.value = text;
        field.dispatchEvent(new Event('input'));
        await settle();
      },
      async press(title: string, key: string, more: KeyboardEventInit = {}) {
        // The title stands unquoted in the selector, so it has to be a plain word such as one.
        const tile = page.querySelector<HTMLElement>(`qx-widget-tile[aria-label=${title}]`);
        tile?.focus();
        tile?.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true, ...more }));
        await settle();
      },
    };
  }
  // A request id starts with the id of its widget, up to the first colon. The list therefore shows
  // which widgets were read, in order and with repeats.
  const asked = () =>
    bridge
      .payloadsOf('dashboards:queryData')
      .map((payload) => Object(payload).requestId.split(':')[0]);

  it('deletes a widget by its own button', async () => {
    const { page, tiles, settle } = await open();
    const tile = page.querySelector('qx-widget-tile[aria-label=one]');
    tile?.querySelector<HTMLElement>('[aria-label="Delete widget"]')?.click();
    await settle();
    expect(tiles()).toEqual(['two']);
  });

  it('brings a deleted widget back with its data, and reads that of no other anew', async () => {
    const { tiles, press, click } = await open();
    expect(asked()).toEqual(['one', 'two']);
    await press('one', 'Delete');
    expect(tiles()).toEqual(['two']);
    await click('Undo');
    expect(tiles()).toEqual(['one', 'two']);
    // The third entry is the widget that came back; two kept its data through the deletion and the
    // undo.
    expect(asked()).toEqual(['one', 'two', 'one']);
  });

  it('stores one new order, and shows the dashboard then', async () => {
    const { press, click, type, router } = await open();
    // Alt with the arrow moves one behind two, Shift with it widens one from 3 to 4. Both show in
    // the single definition that is stored.
    await press('one', 'ArrowRight', { altKey: true });
    await press('one', 'ArrowRight', { shiftKey: true });
    await type('Name', 'Sales of today');
    await click('Save Changes');
    const [{ name, definition }] = bridge.payloadsOf('dashboards:upsert').map(Object);
    expect(name).toBe('Sales of today');
    expect(Object(definition).widgets).toMatchObject([
      { id: 'two', layout: { w: 3 } },
      { id: 'one', layout: { w: 4 } },
    ]);
    expect(router.url).toBe('/dashboards/d1');
  });

  it('stays with the edits when they cannot be stored, and asks before they are lost', async () => {
    bridge.answer('dashboards:upsert', () => {
      throw new Error('Invalid dashboard definition: too many widgets');
    });
    const { type, click, router } = await open();
    await type('Name', 'Other');
    await click('Save Changes');
    expect(shownToasts().join()).toMatch(/Could not save dashboard.*too many widgets/);
    // Not awaited: the navigation hangs until the question is answered.
    void router.navigateByUrl('/dashboards');
    await vi.waitFor(() => expect(document.body.textContent).toContain('Discard unsaved changes?'));
    await click('Cancel');
    expect(router.url).toBe('/dashboards/d1/edit');
    void router.navigateByUrl('/dashboards');
    await click('Discard');
    await vi.waitFor(() => expect(router.url).toBe('/dashboards'));
  });

  it('goes back to the editor from which it was opened', async () => {
    const { type, click, router } = await open('/dashboards/d1/edit?parent=p');
    await type('Name', 'Region');
    await click('Save Changes');
    expect(shownToasts()).toEqual(['Sub-dashboard saved: Back to Everything.']);
    expect(router.url).toBe('/dashboards/p/edit');
  });

  it('lets nobody save what its publisher has locked, but copy it', async () => {
    bridge.answer('marketplace:sourceLockInfo', () => ({ locked: true, itemId: 'i' }));
    bridge.answer('dashboards:duplicate', () => ({ id: 'copy', name: 'Sales (Copy)' }));
    const { type, click, router } = await open();
    await type('Name', 'Mine');
    await click('Save Changes');
    expect(shownToasts().join()).toContain('editing disabled by its publisher');
    expect(bridge.payloadsOf('dashboards:upsert')).toEqual([]);
    // Takes the rename back, so that the way to the copy is not held up by the question about
    // unsaved edits.
    await click('Undo');
    await click('Duplicate to edit a copy');
    expect(router.url).toBe('/dashboards/copy/edit');
  });
});
