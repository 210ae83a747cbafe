/*
 * Tests the marketplace service and the dialog for publishing against a fake bridge. The bridge
 * answers each channel and keeps the payloads, so the tests can check what would leave the window.
 * A helper opens the dialog with sample data and returns readers that query the document anew at
 * each call, because the dialog's heading, fields and buttons change with the answers.
 */
import { Dialog } from '@angular/cdk/dialog';
import { TestBed } from '@angular/core/testing';

import { ToastService } from '../../services/toast';
import { installFakeBridge } from '../../services/window-bridge.fixture';
import { windowProviders } from '../../shell/window-providers';
import { MarketplaceService } from './marketplace';
import { type PublishDialogData, PublishToMarketplaceDialogComponent } from './publish-dialog';

let bridge: ReturnType<typeof installFakeBridge>;
beforeEach(() => {
  bridge = installFakeBridge();
  bridge.answer('marketplace:categories', () => [{ id: 'C1', name: 'Office', description: '' }]);
  bridge.accept('marketplace:submit');
  TestBed.configureTestingModule({ providers: windowProviders });
});
afterEach(() => bridge.remove());

it('asks for the first page of everything, and drops the catalogue of earlier versions', async () => {
  // Has to be stored before the service is injected, since its constructor is what removes it.
  localStorage.setItem('orvane:marketplace:catalog:v1', '[]');
  bridge.answer('marketplace:items', () => ({ items: [] }));
  // The empty category and query are turned into undefined, which toEqual treats like a missing
  // key. So the payload below names neither them nor the type.
  await TestBed.inject(MarketplaceService).getItems(undefined, '', '');
  expect(localStorage.getItem('orvane:marketplace:catalog:v1')).toBeNull();
  expect(bridge.payloadsOf('marketplace:items')).toEqual([
    { page: 0, size: 20, publisher: 'all', price: 'all', sort: 'popular' },
  ]);
});

describe('publishing', () => {
  const data: PublishDialogData = {
    type: 'WORKFLOW',
    name: 'Sort mail',
    description: 'Sorts it',
    payloadJson: '{"steps":[]}',
    resourceId: 'W1',
  };

  // Waits after opening, because the dialog looks up categories and an earlier publication as soon
  // as it is created. Answers for the lookup must therefore be set before this is called.
  async function open(changes: Partial<PublishDialogData> = {}) {
    const closed = vi.fn();
    const dialog = TestBed.inject(Dialog).open(PublishToMarketplaceDialogComponent, {
      data: { ...data, ...changes },
    });
    dialog.closed.subscribe(closed);
    const settle = () => new Promise((resolve) => setTimeout(resolve, 20));
    await settle();
    const buttons = () => [...document.querySelectorAll<HTMLElement>('.qx-dialog-footer button')];
    return {
      closed,
      // The last button of the footer, found by place because its label differs between a new item
      // and a new version.
      mainButton: () => buttons().at(-1),
      heading: () => document.querySelector('.qx-dialog h2')?.textContent,
      // Finds a field by the exact text of its label and returns the control that the label
      // belongs to, or undefined when there is none.
      field: (name: string) =>
        [...document.querySelectorAll('label')].find((label) => label.textContent.trim() === name)
          ?.control,
      async click(label: string) {
        buttons()
          .find(({ textContent }) => textContent.trim() === label)
          ?.click();
        await settle();
      },
    };
  }
  const lastToast = () => TestBed.inject(ToastService).toasts().at(-1)?.title;

  it('offers what was never published as a new item', async () => {
    bridge.answer('marketplace:publicationInfo', () => null);
    const dialog = await open();
    await dialog.click('Submit for Approval');
    // Nothing was typed or chosen, so this is the dialog's data with the form's defaults: no
    // category, and copies allowed.
    expect(bridge.payloadsOf('marketplace:submit')).toEqual([
      {
        name: 'Sort mail',
        description: 'Sorts it',
        type: 'WORKFLOW',
        categoryId: null,
        price: 0,
        productContentJson: data.payloadJson,
        resourceId: 'W1',
        allowFork: true,
      },
    ]);
    expect(dialog.closed).toHaveBeenCalledWith(true);
  });

  // The patch counts as a number, so 9 becomes 10. A suffix such as "-beta" is dropped, and a
  // version that can't be read falls back to the first one.
  it.each([
    ['1.2.9', '1.2.10'],
    ['2.0.0-beta', '2.0.1'],
    ['next', '1.0.1'],
  ])('offers the version after %s as %s', async (lastPublishedVersion, version) => {
    bridge.answer('marketplace:publicationInfo', () => ({ itemId: 'M1', lastPublishedVersion }));
    bridge.answer('marketplace:republish', () => ({ version }));
    const dialog = await open();
    expect(dialog.field('Version')).toMatchObject({ value: version });
    await dialog.click('Publish Version');
    const [sent] = bridge.payloadsOf('marketplace:republish');
    // Empty release notes go out as undefined, not as an empty text.
    expect(sent).toMatchObject({ version, releaseNotes: undefined, forceUpdate: false });
    expect(lastToast()).toBe(`Version ${version} submitted for admin review.`);
  });

  it('tells guests at once that they have to sign in', async () => {
    bridge.answer('marketplace:publicationInfo', () => null);
    await open();
    expect(document.querySelector('.qx-dialog')?.textContent).toContain('You are not signed in.');
  });

  // A failed lookup leaves it open whether an item exists, which is not the same as the answer
  // null.
  it('sends nothing until it is known whether there is an item already', async () => {
    bridge.answer('marketplace:publicationInfo', () => Promise.reject(new Error('Not now.')));
    const dialog = await open();
    // An aria-disabled button can still be clicked, so the click checks that publishing itself
    // refuses.
    await dialog.click('Submit for Approval');
    expect(dialog.mainButton()?.ariaDisabled).toBe('true');
    expect(bridge.payloadsOf('marketplace:submit')).toEqual([]);
    expect(document.querySelector('.qx-dialog [role=alert]')?.textContent).toBe('Not now.');

    // The second answer knows an item, so trying again both frees the button and turns the dialog
    // to a new version.
    bridge.answer('marketplace:publicationInfo', () => ({
      itemId: 'M1',
      lastPublishedVersion: '1.0.0',
    }));
    await dialog.click('Try again');
    expect(dialog.heading()).toBe('Publish New Version');
    expect(dialog.mainButton()?.ariaDisabled).toBe('false');
  });

  it('stays open with what was typed when the marketplace refuses', async () => {
    bridge.answer('marketplace:publicationInfo', () => null);
    bridge.answer('marketplace:submit', () => Promise.reject(new Error('Too large.')));
    const dialog = await open();
    await dialog.click('Submit for Approval');
    expect(lastToast()).toBe('Too large.');
    // Only a successful submission closes the dialog; a refusal leaves the form as it was.
    expect(dialog.closed).not.toHaveBeenCalled();
  });
});
