import type { Piece } from '../piece';

/** The floating button that reports a bug, in every window. */
export const reportBugButton: Piece = () =>
  import('./report-bug-button').then((file) => file.ReportBugButtonComponent);
