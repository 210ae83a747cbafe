import { agentRequestDock } from './agent-requests/slot';
import { reportBugButton } from './bug-report/slot';
import { commandCenter } from './command-center/slot';
import { executionRail } from './execution-rail/slot';
import { health } from './health/slot';
import { offlineBanner } from './network/slot';
import type { Piece, ShellDialog } from './piece';
import { shortcuts } from './shortcuts-dialog/slot';
import { toasts } from './toasts/slot';
import { tourHub, tourOverlay, tourWelcome } from './tours/slot';
import { updateBanner, updateReady, updateRequired } from './updates/slot';

// The frame's pieces. Each names its own code in a `slot.ts` of its folder, so whoever builds one
// leaves these lists alone.

/** Over the screens of every window, in document order. */
export const windowPieces: readonly Piece[] = [toasts, updateBanner, tourOverlay, reportBugButton];

/** Above the content of the main window. */
export const contentBars: readonly Piece[] = [executionRail, offlineBanner];

/** Below the content of every window, with room of its own: it never lies over a button. */
export const contentTrays: readonly Piece[] = [agentRequestDock];

/** The dialogs that the frame opens on demand. */
export const shellDialogs = {
  commandCenter,
  shortcuts,
  tourWelcome,
  tourHub,
  health,
  updateReady,
  updateRequired,
} satisfies Record<string, ShellDialog>;

export type ShellDialogName = keyof typeof shellDialogs;
