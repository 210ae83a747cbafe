import { type ShellDialog, comingPiece } from '../piece';

export const commandCenter: ShellDialog = {
  label: 'Orvane command center',
  load: comingPiece,
};
