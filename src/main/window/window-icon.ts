import { desktop, type DesktopWindow } from '../../desktop/desktop';
import { setNoticeIcon } from '../notifications/notification-service';

/** The picture of the theme in use, once the screens have drawn it. Until then each page's own icon counts. */
let themeIcon: string | undefined;

export const windowIcon = (): string | undefined => themeIcon;

export function applyWindowIcon(window: DesktopWindow): void {
  if (themeIcon) window.setIcon(themeIcon);
}

/** Gives all windows, open now or later, a picture that comes as a data URL. */
export function setThemeIcon(dataUrl: string): void {
  if (!dataUrl) throw new Error('dataUrl is required.');
  if (!isPicture(dataUrl)) throw new Error('No image could be made from the data URL.');
  themeIcon = dataUrl;
  setNoticeIcon(dataUrl);
  desktop().windows.all().forEach(applyWindowIcon);
}

function isPicture(dataUrl: string): boolean {
  const [, content] = /^data:image\/[\w.+-]+;base64,(.+)$/s.exec(dataUrl) ?? [];
  return content !== undefined && Buffer.from(content, 'base64').length > 0;
}
