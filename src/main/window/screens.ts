import type { DesktopWindow } from '../../desktop/desktop';
import { getSettings } from '../settings/settings';

/** Loads the screens at their first page. */
export function loadRenderer(window: DesktopWindow): void {
  window.load(screensAddress());
}

/** Loads one screen, such as "/tasks/TK1/workspace?standalone=1". */
export function loadRendererRoute(window: DesktopWindow, route: string): void {
  window.load(`${screensAddress()}#${route}`);
}

/** Marks a route as one that its window shows by itself, without the application's navigation. */
export function standaloneRoute(route: string): string {
  return `${route}${route.includes('?') ? '&' : '?'}standalone=1`;
}

/** The theme travels in the address, so that the first painted frame has it. */
function screensAddress(): string {
  const { theme, themeMode } = getSettings();
  const developmentServer = process.env['ORVANE_DEV_SERVER'] ?? '';
  return `${developmentServer.replace(/\/$/, '')}/?theme=${encodeURIComponent(theme)}&mode=${encodeURIComponent(themeMode)}`;
}
