import type { PageSetup } from '#shared/bridge-messages';

import { suppressBrowserDefaults } from './browser-defaults';
import { connect } from './connection';
import { interceptExternalLinks } from './external-links';
import { takeNoticeBinding } from './notice-binding';
import { createOrvane } from './orvane';
import { askBeforeClosing } from './page-closing';
import { keepLook } from './page-look';
import { reportState } from './page-state';
import { createPanel } from './panel';
import { offerTextMenu } from './text-menu';

/** The main process puts this record in front of the script, out of the page's reach. */
declare const pageSetup: PageSetup;

const tell = takeNoticeBinding();
if (window === window.top) offerTextMenu((edit) => tell({ edit }));
suppressBrowserDefaults();

// The script also runs in frames: they get nothing else.
if (window === window.top) {
  keepLook(pageSetup);
  interceptExternalLinks((externalLink) => tell({ externalLink }));
  reportState((state) => tell({ state }));
  if (location.origin === pageSetup.origin) reachMainProcess(pageSetup);
}

function reachMainProcess({ socket, panel }: PageSetup): void {
  if (socket !== undefined) {
    askBeforeClosing();
    offer('orvane', createOrvane(connect(socket)));
  }
  if (panel) offer('panel', createPanel(tell));
}

function offer(name: string, value: object): void {
  Object.defineProperty(window, name, { value, enumerable: true });
}
