/*
 * Drives the gallery dialog through the document, with a fake bridge in place of the marketplace.
 * Each test opens it through the service, presses the controls a user would press, and then looks
 * at the requests sent, the text shown or the value that the service's promise resolved with.
 */
import { TestBed } from '@angular/core/testing';

import { installFakeBridge } from '../../services/window-bridge.fixture';
import { findControl, shownToasts } from '../../services/window.fixture';
import { windowProviders } from '../../shell/window-providers';
import { MarketplaceGalleryService } from './marketplace-gallery';
import { pageOf, sampleItem } from './marketplace-item.fixture';

describe('the gallery', () => {
  let bridge: ReturnType<typeof installFakeBridge>;
  beforeEach(() => {
    // The page of tests has no layout.
    Element.prototype.scrollIntoView ??= () => undefined;
    bridge = installFakeBridge();
    bridge.answer('marketplace:categories', () => []);
    // One item is enough to show, while the total of 13 makes a second page of twelve to go to.
    bridge.answer('marketplace:items', () => pageOf([sampleItem('1')], 13));
    TestBed.configureTestingModule({ providers: windowProviders });
  });
  afterEach(() => bridge.remove());

  const settle = () => new Promise((resolve) => setTimeout(resolve, 30));
  // The service's promise settles only when the dialog is done, so it is not awaited here; the spy
  // records its result.
  async function open() {
    const closed = vi.fn();
    void TestBed.inject(MarketplaceGalleryService).open('DASHBOARD').then(closed);
    await vi.waitFor(() => findControl('Install'));
    return closed;
  }

  it('goes back to the last page when the one asked for is no longer there', async () => {
    await open();
    expect(document.querySelector('.range')?.textContent.trim()).toBe(
      'Showing 1–12 of 13 dashboards',
    );
    // The total shrinks before the next page is asked for. Page 1 no longer exists then, so the
    // gallery asks for page 0 again: 0, 1, 0.
    bridge.answer('marketplace:items', () => pageOf([sampleItem('1')], 1));
    findControl('Next page').click();
    await settle();
    const pages = bridge.payloadsOf('marketplace:items').map((asked) => Object(asked).page);
    expect(pages).toEqual([0, 1, 0]);
    expect(document.querySelector('.range')?.textContent.trim()).toBe('Showing 1–1 of 1 dashboard');
    findControl('Close gallery').click();
  });

  it.each([true, false])('hands over what was installed, left open: %s', async (isLeftOpen) => {
    const closed = await open();
    // Keeps the installation pending, so that the gallery can be closed in the middle of it.
    const slow = Promise.withResolvers<unknown>();
    bridge.answer('marketplace:install', () => slow.promise);
    findControl('Install').click();
    await settle();
    if (!isLeftOpen) findControl('Close gallery').click();
    await settle();
    // Closing does not end the wait: the result still arrives after the installation, whether the
    // dialog was left open or not.
    expect(closed).not.toHaveBeenCalled();
    slow.resolve({ type: 'DASHBOARD', id: 'D1', version: '1.0.0' });
    await settle();
    expect(closed).toHaveBeenCalledWith(
      expect.objectContaining({ installedId: 'D1', version: '1.0.0' }),
    );
    expect(shownToasts()).toEqual(["'Item 1' installed.: "]);
    expect(document.querySelector('qx-marketplace-gallery')).toBeNull();
  });

  it('changes nothing for whoever leaves it', async () => {
    const closed = await open();
    findControl('Close gallery').click();
    await settle();
    expect(closed).toHaveBeenCalledWith(undefined);
  });
});
