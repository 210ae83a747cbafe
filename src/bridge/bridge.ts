import type { PageSetup } from '#shared/bridge-messages';

import { suppressBrowserHabits } from './browser-habits';
import { connect } from './connection';
import { takeNoticeLine } from './notice-line';
import { createOrvane } from './orvane';
import { keepAddressesOutside } from './outside-addresses';
import { askBeforeClosing } from './page-closing';
import { keepLook } from './page-look';
import { reportState } from './page-state';
import { createPanel } from './panel';

/** The main process puts this record in front of the script, out of the page's reach. */
declare const pageSetup: PageSetup;

const tell = takeNoticeLine();
suppressBrowserHabits();

// The script also runs in frames: they get nothing else.
if (window === window.top) {
  keepLook(pageSetup);
  keepAddressesOutside((outside) => tell({ outside }));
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
