import { type ShellDialog, comingPiece } from '../piece';

export const health: ShellDialog = {
  label: 'System health',
  load: comingPiece,
};
