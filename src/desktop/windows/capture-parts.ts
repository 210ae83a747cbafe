import type { Session } from '../browser/session';
import type { DesktopWindow } from '../desktop';

/**
 * The browser can also draw what lies beyond the window. But then the page is a single pixel wide for a
 * moment, and its charts draw themselves for that.
 */
export async function captureParts(
  session: Session,
  size: Parameters<DesktopWindow['captureParts']>[0],
  parts: Parameters<DesktopWindow['captureParts']>[1],
): Promise<Uint8Array[]> {
  const pictures: Uint8Array[] = [];
  // A factor of 0 is that of the screen.
  const metrics = { ...size, deviceScaleFactor: 0, mobile: false };
  await session.send('Emulation.setDeviceMetricsOverride', metrics);
  try {
    for (const clip of parts) {
      const { data } = await session.send('Page.captureScreenshot', { format: 'png', clip });
      pictures.push(Buffer.from(data, 'base64'));
    }
  } finally {
    session.tell('Emulation.clearDeviceMetricsOverride', {});
  }
  return pictures;
}
