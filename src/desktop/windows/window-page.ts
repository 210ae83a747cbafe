import { type Notice, NOTICE_FUNCTION } from '#shared/bridge-messages';

import type { BrowserPage } from '../browser/browser-page';
import type { Pages } from '../pages/page-rules';
import { isRefused } from '../system/event-source';
import type { WindowSocket } from '../window-sockets';
import { followConsole } from './console-lines';
import { followHeartbeat } from './heartbeat';
import type { Navigation } from './navigation';
import { guardNavigation } from './navigation-guard';
import type { WindowEvents } from './window-events';

/** What a page needs of its window. */
export interface PageOwner {
  readonly events: WindowEvents;
  readonly navigation: Navigation;
  readonly pages: Pages;
  readonly socket: WindowSocket | undefined;
  readonly background: string;
  openPage(): Promise<BrowserPage>;
  /** The script that runs in the page before its own ones. */
  startScript(): string;
  receive(page: BrowserPage, notice: Notice): void;
  /** The page could not open. */
  fail(reason: string): void;
  /**
   * The page has gone without being told to, maybe with the whole browser, or was ended because it
   * hung and did not make room for the next one.
   */
  lose(what: 'page' | 'stuck page' | 'browser'): void;
}

/** The browser's page in a window, which has one only from time to time. */
export interface WindowPage {
  readonly isOpen: boolean;
  /** The page, as soon as it is there; undefined while nobody has asked for one. */
  current(): Promise<BrowserPage> | undefined;
  open(): Promise<BrowserPage>;
  /** Does something with the page, unless there is none or it closes meanwhile. */
  use(act: (page: BrowserPage) => void): void;
  close(): void;
  /** Leaves the page to another window. */
  giveUp(): Promise<BrowserPage> | undefined;
}

export function createWindowPage(owner: PageOwner): WindowPage {
  const { navigation } = owner;
  let current: Promise<BrowserPage> | undefined;

  function giveUp(): Promise<BrowserPage> | undefined {
    const given = current;
    current = undefined;
    return given;
  }

  async function reportLoss(opened: BrowserPage): Promise<void> {
    const what = await opened.session.ended;
    if ((await current?.catch(() => undefined)) !== opened) return;
    giveUp();
    owner.lose(what);
  }

  function replace(opened: BrowserPage): void {
    giveUp();
    opened.close();
    owner.lose('stuck page');
  }

  return {
    get isOpen() {
      return current !== undefined;
    },
    current: () => current,
    open() {
      if (current) return current;
      const opening = owner.openPage().then((opened) => {
        void reportLoss(opened);
        setUp(opened, owner, () => replace(opened));
        navigation.go(opened);
        return opened;
      });
      opening.catch(({ message }: Error) => owner.fail(message));
      return (current = opening);
    },
    use: (act) => void current?.then(act, () => {}),
    close() {
      navigation.isLeaving = true;
      void giveUp()?.then(
        (opened) => opened.close(),
        () => {},
      );
    },
    giveUp,
  };
}

/** Connects a page that has just opened with its window. */
function setUp(opened: BrowserPage, owner: PageOwner, replace: () => void): void {
  const { session } = opened;
  const { events, navigation, pages, socket } = owner;
  navigation.follow(opened);
  session.on('Page.javascriptDialogOpening', ({ type }) => {
    if (type !== 'beforeunload') return;
    session.tell('Page.handleJavaScriptDialog', {
      accept: navigation.isLeaving || !isRefused(events.closing.emit),
    });
  });
  session.on('Runtime.bindingCalled', ({ payload }) => owner.receive(opened, JSON.parse(payload)));
  session.on('Inspector.targetCrashed', () => events.crashed.emit({ reason: 'crashed' }));
  // What it was to learn meanwhile is lost.
  session.on('Inspector.targetReloadedAfterCrash', () =>
    opened.setStartScript(owner.startScript()),
  );
  session.keep(() => {
    session.tell('Page.enable', {});
    session.tell('Inspector.enable', {});
    session.tell('Runtime.addBinding', { name: NOTICE_FUNCTION });
    // It is for pages to come: one that is open has taken it already, and must not find it again.
    opened.run(`delete globalThis.${NOTICE_FUNCTION}`).catch(() => {});
    const color = rgba(owner.background);
    session.tell('Emulation.setDefaultBackgroundColorOverride', { color });
    opened.setStartScript(owner.startScript());
  });
  followConsole(session, events.console.emit);
  guardNavigation(opened, pages, (url) => url === navigation.address.replace(/#.*/s, ''));
  if (!socket) return;
  const page = { isLeaving: () => navigation.isLeaving, answers: socket.heartbeat };
  void followHeartbeat(opened, page, {
    unresponsive: events.unresponsive.emit,
    responsive() {
      void navigation.catchUp(opened).catch(() => {});
      events.responsive.emit();
    },
    stuck: replace,
    unconnected: () => navigation.reload(opened),
  });
}

/** Reads a colour such as "#070a0f". */
function rgba(color: string) {
  const [r = 255, g = 255, b = 255] = Buffer.from(color.slice(1), 'hex');
  return { r, g, b, a: 1 };
}
