import type { DesktopWindow } from '../../desktop/desktop';
import { bringForward, createAppWindow, showWhenReady } from './app-window';
import { loadRendererRoute, standaloneRoute } from './screens';
import type { RouteWindowRequest } from './standalone-window';

const SIZE = { width: 1440, height: 900, minWidth: 640, minHeight: 480 };

const windows = new Map<string, DesktopWindow>();

/** Shows one screen in a window of its own. A window that is open under the key takes the new route. */
export function createRouteWindow({ key, route, title, ...size }: RouteWindowRequest): void {
  const open = windows.get(key);
  if (open) {
    loadRendererRoute(open, standaloneRoute(route));
    bringForward(open);
    return;
  }
  const window = createAppWindow({
    ...SIZE,
    ...size,
    title: `${title} - Orvane`,
    label: 'route',
    context: { key },
  });
  windows.set(key, window);
  window.onClosed(() => void windows.delete(key));
  showWhenReady(window);
  loadRendererRoute(window, standaloneRoute(route));
}
