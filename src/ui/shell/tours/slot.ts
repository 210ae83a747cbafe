import type { Piece, ShellDialog } from '../piece';

/** Points at the controls that a tour explains, in every window. */
export const tourOverlay: Piece = () =>
  import('./tour-overlay').then((file) => file.TourOverlayComponent);

export const tourWelcome: ShellDialog = {
  label: 'Welcome to Orvane — Product Onboarding',
  load: () => import('./tour-welcome-dialog').then((file) => file.TourWelcomeDialogComponent),
};

export const tourHub: ShellDialog = {
  label: 'Product Tours & Guided Help',
  load: () => import('./tour-hub-dialog').then((file) => file.TourHubDialogComponent),
};
