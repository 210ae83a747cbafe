/*
 * Drives the template list page through its route, with a fake bridge that answers the list and
 * usage calls, and reads the results from the DOM. Before each test the stored settings are
 * cleared, the lists are given a layout and the bridge is installed; afterwards the layout and the
 * bridge are taken back. Each page test then calls open(), which gives back small helpers that act
 * on the page and wait until it has settled. The last test needs no page: it feeds strings
 * straight to pageText.
 */
import { TestBed } from '@angular/core/testing';
import { Router } from '@angular/router';
import { RouterTestingHarness } from '@angular/router/testing';

import { layOutLists } from '../../../kit/list/list-view.fixture';
import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { findControl, shownToasts } from '../../../services/window.fixture';
import { windowProviders } from '../../../shell/window-providers';
// Its route loads it, which takes its time on a busy machine.
import './app-templates';
import { pageText } from './list/page-text';

/**
 * An empty collection, the default, is what the page counts under Standalone.
 */
const template = (id: string, collection = '', format = 'markdown') => ({
  id,
  name: `Template ${id}`,
  description: '',
  enabled: true,
  template: { format, content: '' },
  presentation: { collection },
  updatedAt: '2027-01-01T00:00:00.000Z',
});

describe('qx-app-templates', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  // Undoes layOutLists, so the layout it set up does not reach other tests.
  let takeBackHeight: () => void;
  beforeEach(() => {
    localStorage.clear();
    takeBackHeight = layOutLists();
    bridge = installFakeBridge();
    // Templates a and b differ in capitals and outer spaces of their collection but must fall into
    // one group, so the four give Art 1, Invoices 2 and Standalone 1.
    const templates = [
      template('a', 'Invoices'),
      template('b', ' invoices '),
      template('c', 'Art', 'pdf'),
      template('d'),
    ];
    bridge.answer('apps:templates:list', () => templates);
    // Usage names only template a. Its counts say two workflows while workflowNames is empty, so
    // the toast that the test expects has to come from the counts.
    bridge.answer('apps:templates:usage', () => [
      { templateId: 'a', appCount: 1, workflowCount: 2, appNames: ['A'], workflowNames: [] },
    ]);
  });
  afterEach(() => {
    takeBackHeight();
    bridge.remove();
  });

  async function open(address = '/apps/templates') {
    TestBed.configureTestingModule({ providers: [...windowProviders] });
    const harness = await RouterTestingHarness.create(address);
    const page = harness.routeNativeElement;
    if (!page) throw new Error('There is no page.');
    // Controls and toasts are looked up outside the harness too, so the page has to be part of the
    // document.
    document.body.append(harness.fixture.nativeElement);
    const settle = async () => {
      // The short timer lets answers that are still under way arrive first; whenStable then waits
      // for the rendering they cause.
      await new Promise((resolve) => setTimeout(resolve, 20));
      await harness.fixture.whenStable();
    };
    await settle();
    return {
      page,
      settle,
      names: () => [...page.querySelectorAll('.name')].map(({ textContent }) => textContent.trim()),
      chips: () =>
        [...page.querySelectorAll('qx-filter-chips .row button')].map(({ textContent }) =>
          textContent.trim(),
        ),
      async click(name: string) {
        (await vi.waitFor(() => findControl(name))).click();
        await settle();
      },
      // Presses Delete on the card whose accessible name fits. The event bubbles, so a listener
      // further up the page hears it as well. With no such card nothing is sent.
      async remove(name: string) {
        const card = [...page.querySelectorAll<HTMLElement>('[role=group]')].find(
          ({ ariaLabel }) => ariaLabel === name,
        );
        card?.dispatchEvent(new KeyboardEvent('keydown', { key: 'Delete', bubbles: true }));
        await settle();
      },
    };
  }

  it('gathers collections whatever their capitals, and takes one along to a new template', async () => {
    const { names, chips, click } = await open();
    expect(chips()).toEqual(['All 4', 'Art 1', 'Invoices 2', 'Standalone 1']);
    await click('Standalone 1');
    expect(names()).toEqual(['Template d']);
    await click('Invoices 2');
    expect(names()).toEqual(['Template a', 'Template b']);
    // The router call is replaced, so the list stays open and only its arguments count. The
    // collection goes along as "Invoices", the spelling of template a, not " invoices ".
    const navigate = vi.spyOn(TestBed.inject(Router), 'navigate').mockResolvedValue(true);
    await click('New');
    expect(navigate).toHaveBeenCalledWith(['/apps/templates/new'], {
      queryParams: { collection: 'Invoices' },
    });
  });

  it('shows the collection that its address names', async () => {
    const { names } = await open('/apps/templates?collection=INVOICES');
    expect(names()).toEqual(['Template a', 'Template b']);
  });

  it('deletes no template that is in use, or may be', async () => {
    const { remove, click, page } = await open();
    await remove('Template a');
    expect(shownToasts()).toEqual([
      'Template In Use: "Template a" is used by 1 app and 2 workflows. Remove those references before deleting.',
    ]);
    // From here usage cannot be read. Template d was listed without any use before, yet after the
    // refresh it may not be deleted either: no dialog opens and no delete call reaches the bridge.
    bridge.answer('apps:templates:usage', () => {
      throw new Error('No.');
    });
    await click('Refresh templates');
    expect(page.textContent).toContain('Usage dependencies could not be verified.');
    await remove('Template d');
    expect(document.querySelector('cdk-dialog-container')).toBeNull();
    expect(bridge.payloadsOf('apps:templates:delete')).toEqual([]);
  });
});

it('reads the beginning of a template as its reader will', () => {
  const page =
    '<head><title>T</title></head><h1>Hi {{ input.params.name }}</h1><p>{{#if a}}You{{/if}}</p>';
  // The title in the head is dropped, a binding shrinks to the last part of its path
  // (input.params.name gives "name"), the #if tags vanish but their content stays, and heading and
  // paragraph become two lines.
  expect(pageText(page)).toBe('Hi name\nYou');
  expect(pageText('<tr><td>Desk</td><td>4</td></tr>')).toBe('Desk 4');
  expect(pageText('| Item | Amount |\n| --- | ---: |\n| {{ item }} | 4 |')).toBe(
    'Item Amount\nitem 4',
  );
  // A style element that is never closed, with 27,000 characters of rules, must give no text at
  // all.
  expect(pageText('<style>' + 'a{}'.repeat(9000))).toBe('');
});
