import { type ShellDialog, comingPiece } from '../piece';

export const shortcuts: ShellDialog = {
  label: 'Keyboard shortcuts cheatsheet',
  load: comingPiece,
};
