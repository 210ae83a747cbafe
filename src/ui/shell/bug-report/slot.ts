import { comingPiece } from '../piece';

/** The floating button that reports a bug, in every window. */
export const reportBugButton = comingPiece;
