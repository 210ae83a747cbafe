import { type ShellDialog, comingPiece } from '../piece';

/** Points at the controls that a tour explains, in every window. */
export const tourOverlay = comingPiece;

export const tourWelcome: ShellDialog = {
  label: 'Welcome to Orvane — Product Onboarding',
  load: comingPiece,
};

export const tourHub: ShellDialog = {
  label: 'Product Tours & Guided Help',
  load: comingPiece,
};
