import { APP_ORIGIN } from '#shared/page-address';

import type { BrowserPage } from '../browser/browser-page';
import type { Pages } from '../pages/page-rules';
import type { WindowEvents } from './window-events';

/** Where the page of a window is, and whether it has loaded. */
export interface Navigation {
  /** Of the page that is open, or of the one that opens next. */
  address: string;
  /** True while a page makes room for the next one, or the window closes it: nobody may refuse that. */
  isLeaving: boolean;
  /** Resolves when the page that was last asked for has loaded. */
  arrival(): Promise<void>;
  /** Sends a page to the address. */
  go(page: BrowserPage): void;
  reload(page: BrowserPage, ignoreCache?: boolean): void;
  /** Keeps up with where a page goes from now on. */
  follow(page: BrowserPage): void;
  /** Learns what a page that hung has done between its first answer and being reattached. */
  catchUp(page: BrowserPage): Promise<void>;
  /** Says, the first time, that the window can be shown. */
  becomeReady(): void;
}

export function createNavigation(events: WindowEvents, pages: Pages): Navigation {
  let isReady = false;
  let hasArrived = false;
  let loading = Promise.withResolvers<void>();

  function arrive(): void {
    hasArrived = true;
    loading.resolve();
  }

  async function reportLoad({ run }: BrowserPage): Promise<void> {
    // It runs as if the user had clicked: the browser asks before it closes a page only then.
    const status = await run('performance.getEntriesByType("navigation")[0]?.responseStatus');
    arrive();
    if (typeof status === 'number' && status >= 400) {
      const { address: url } = navigation;
      events.loadFailed.emit({ code: status, description: 'The page was not found.', url });
    } else {
      events.loaded.emit();
    }
    navigation.becomeReady();
  }

  const navigation: Navigation = {
    address: APP_ORIGIN,
    isLeaving: false,
    arrival: () => loading.promise,

    go({ navigate, shown }) {
      // Whoever waits for the page before waits for this one instead.
      if (hasArrived) loading = Promise.withResolvers();
      hasArrived = false;
      const url = navigation.address;
      if (url === shown) return; // It is on its way.
      navigation.isLeaving = true;
      navigate(url).then(
        ({ errorText, isHere }) => {
          if (errorText) events.loadFailed.emit({ code: 0, description: errorText, url });
          if (!isHere) return;
          navigation.isLeaving = false;
          arrive();
        },
        () => {},
      );
    },

    reload({ session }, ignoreCache = false) {
      navigation.isLeaving = true;
      session.tell('Page.reload', { ignoreCache });
    },

    follow(page) {
      const { id, session, shown } = page;
      /** A window that takes over the splash has nothing to do with what becomes of it. */
      let isAtSplash = shown !== undefined && shown !== navigation.address;
      session.on('Page.frameStartedNavigating', ({ frameId, navigationType }) => {
        if (frameId !== id) return;
        navigation.isLeaving = !/^(sameDocument|historySame)/.test(navigationType);
      });
      session.on('Page.frameStoppedLoading', ({ frameId }) => {
        if (frameId === id) navigation.isLeaving = false;
      });
      session.on('Page.frameNavigated', ({ frame }) => {
        if (frame.parentId !== undefined) return;
        isAtSplash &&= frame.url === shown;
        if (isAtSplash) return;
        navigation.isLeaving = false;
        navigation.address = frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? '');
      });
      session.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
        if (frameId === id) navigation.address = url;
      });
      session.on('Page.loadEventFired', () => {
        if (!isAtSplash) reportLoad(page).catch(() => {});
      });
    },

    async catchUp(page) {
      // It reports its state when its size seems to change.
      const [url, isLoaded] = await page.run<[string, boolean]>(
        `dispatchEvent(new Event('resize')); [location.href, document.readyState === 'complete']`,
      );
      if (!pages.mayNavigate(url)) return navigation.go(page);
      navigation.address = url;
      if (isLoaded && !hasArrived) await reportLoad(page);
    },

    becomeReady() {
      if (isReady) return;
      isReady = true;
      events.readyToShow.emit();
    },
  };
  return navigation;
}
