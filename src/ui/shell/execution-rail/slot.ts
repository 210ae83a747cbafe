import type { Piece } from '../piece';

/** The progress of the task that matters most at the moment, above the screens of the main window. */
export const executionRail: Piece = () =>
  import('./execution-rail').then((file) => file.ExecutionRail);
