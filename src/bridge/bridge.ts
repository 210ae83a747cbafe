import { LOOK_EVENT, type Notice, type PageSetup } from '#shared/bridge-messages';

import { suppressBrowserDefaults } from './browser-defaults';
import { connect } from './connection';
import { interceptExternalLinks } from './external-links';
import { createPathReader } from './file-paths';
import { takeNoticeBinding } from './notice-binding';
import { createOrvane } from './orvane';
import { askBeforeClosing } from './page-closing';
import { keepLook } from './page-look';
import { reportState } from './page-state';
import { createPanel } from './panel';
import { offerTextMenu } from './text-menu';

/** The main process puts this record in front of the script, out of the page's reach. */
declare const pageSetup: PageSetup;

/**
 * While a window changes its look, the browser has an older and a newer script for a moment. A page that
 * loads just then runs both, and must not connect twice: the newer one only brings its look.
 */
const HAS_RUN = Symbol.for('orvane.page-script');
if (Reflect.has(window, HAS_RUN)) {
  dispatchEvent(new CustomEvent(LOOK_EVENT, { detail: pageSetup.look }));
} else {
  Object.defineProperty(window, HAS_RUN, { value: true });
  start(takeNoticeBinding());
}

function start(tell: (notice: Notice) => void): void {
  if (window === window.top) offerTextMenu((edit) => tell({ edit }));
  suppressBrowserDefaults();
  // The script also runs in frames: they get nothing else.
  if (window !== window.top) return;
  keepLook(pageSetup);
  interceptExternalLinks((externalLink) => tell({ externalLink }));
  reportState((state) => tell({ state }));
  if (location.origin === pageSetup.origin) reachMainProcess(pageSetup, tell);
}

function reachMainProcess({ socket, panel }: PageSetup, tell: (notice: Notice) => void): void {
  if (socket !== undefined) {
    askBeforeClosing();
    offer('orvane', createOrvane(connect(socket), createPathReader(tell)));
  }
  if (panel) offer('panel', createPanel(tell));
}

function offer(name: string, value: object): void {
  Object.defineProperty(window, name, { value, enumerable: true });
}
