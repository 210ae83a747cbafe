import { desktop, type DesktopWindow } from '../../desktop/desktop';

/** The window that a dialog belongs to: the focused one, or else the first. */
export function dialogParent(): DesktopWindow | undefined {
  const { windows } = desktop();
  return windows.focused() ?? windows.all()[0];
}
