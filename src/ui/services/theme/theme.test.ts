/*
 * Runs `ThemeService` with a page, a storage and a bridge that the test controls, and checks what
 * it shows, stores and sends. `start` puts a fake bridge in place and injects the service, whose
 * construction already reads the body's classes and the stored font; a test prepares those before
 * it. Calls over the bridge are logged in `sent` and read back by channel, and `tellMode` plays
 * the system's change of mode. `Image` and the canvas are replaced too, so that an icon arrives as
 * readable SVG text.
 */
import { TestBed } from '@angular/core/testing';

import type { WindowBridge } from '../window-bridge';
import { ThemeService } from './theme';

/** Images that load when the test says so; their "PNG" is the SVG that they were given. */
class SlowImage {
  /**
   * Static, because `drawAppIcon` makes its images itself and a test can't get hold of them.
   */
  static readonly waiting: (() => void)[] = [];
  src = '';
  decode = () => new Promise<void>((resolve) => SlowImage.waiting.push(resolve));
}

describe('ThemeService', () => {
  const sent: [channel: string, payload: unknown][] = [];
  let tellMode: (payload: unknown) => void = () => undefined;

  function start(settings: object | undefined) {
    const bridge = {
      invoke: async (channel: string, payload: unknown) => {
        sent.push([channel, payload]);
        if (channel !== 'settings:get') return { ok: true };
        // The failed answer stands for settings that can't be read.
        return settings ? { ok: true, data: settings } : { ok: false, error: {} };
      },
      on: (_channel: string, listener: (event: { payload: unknown }) => void) => {
        // `init` registers this listener, so `tellMode` reaches the service only after it.
        tellMode = (payload) => listener({ payload });
        return () => undefined;
      },
    } as unknown as WindowBridge;
    vi.stubGlobal('orvane', bridge);
    return TestBed.inject(ThemeService);
  }
  const payloads = (channel: string) =>
    sent.filter(([name]) => name === channel).map(([, payload]) => payload);

  beforeEach(() => {
    // The tests share these arrays, and the closures above hold on to them, so they are emptied in
    // place. A font left in the storage would show in the next test.
    sent.length = 0;
    localStorage.clear();
    SlowImage.waiting.length = 0;
    // The first class names a mode but no theme, so the service begins with its defaults. The
    // second is not the service's and has to survive.
    document.body.className = 'qx-theme-dark qx-a11y-enhanced-focus';
    vi.stubGlobal('Image', SlowImage);
    const canvas = HTMLCanvasElement.prototype;
    // Carries the SVG from `drawImage` to `toDataURL`. It is decoded so that colours can be
    // matched as text: `%23d60047` becomes `#d60047`.
    let drawn = '';
    vi.spyOn(canvas, 'getContext').mockReturnValue({
      drawImage: (image: SlowImage) => (drawn = decodeURIComponent(image.src)),
    } as unknown as RenderingContext);
    vi.spyOn(canvas, 'toDataURL').mockImplementation(() => drawn);
  });
  afterEach(() => {
    vi.unstubAllGlobals();
    vi.restoreAllMocks();
  });

  it('shows the saved look and leaves other classes of the body alone', async () => {
    const theme = start({
      theme: 'orvane-ruby',
      themeMode: 'light',
      font: 'sora',
      fontSize: 'large',
    });
    await theme.init();
    // The whole string is compared, which also shows that `qx-still` is gone again. The theme's
    // class comes last because it is removed and added anew.
    expect(document.body.className).toBe('qx-a11y-enhanced-focus qx-theme-orvane-ruby-light');
    expect(document.documentElement.style.fontSize).toBe('18px');
    expect(document.documentElement.style.getPropertyValue('--qx-font-sans')).toMatch(/^Sora/);
    expect(payloads('window:updateChrome')).toEqual([{ mode: 'light' }]);
    expect(payloads('settings:update')).toEqual([]);
  });

  it('shows the defaults when the settings cannot be read, and for unknown values', async () => {
    for (const settings of [undefined, { theme: 'light', themeMode: 'auto', font: 7 }]) {
      // Without this, the second round would get the service of the first one from the injector.
      TestBed.resetTestingModule();
      const theme = start(settings);
      await theme.init();
      expect(document.body.classList).toContain('qx-theme-orvane-brand-dark');
      expect(theme.font()).toBe('inter');
    }
  });

  it('begins with the look of the page and the font of the last start', async () => {
    await start({ themeMode: 'light', fontSize: 'large' }).init();
    TestBed.resetTestingModule();
    document.body.className = 'qx-theme-orvane-ruby-light';
    // Takes away the 18px that the first service set. The size below then has to come from the
    // storage, through the constructor, as `init` is not called again.
    document.documentElement.removeAttribute('style');
    const theme = start({});
    expect([theme.theme(), theme.themeMode()]).toEqual(['orvane-ruby', 'light']);
    expect(document.documentElement.style.fontSize).toBe('18px');
  });

  it('keeps a mode that was chosen before the settings arrived', async () => {
    const theme = start({ themeMode: 'dark' });
    // Not awaited, so that the toggle falls between the request and its answer. It takes a newer
    // turn of `changes`, `isUntouched()` is then false, and the saved `dark` is not applied over
    // `light`.
    const ready = theme.init();
    await theme.toggleMode();
    await ready;
    expect(theme.themeMode()).toBe('light');
  });

  it('follows the look that another window has got', async () => {
    const theme = start({});
    await theme.init();
    const look = { theme: 'orvane-ruby', themeMode: 'light', font: 'sora', fontSize: 'large' };
    for (const key of ['orvane:appearance:look', 'orvane:appearance:font']) {
      localStorage.setItem(key, JSON.stringify(look));
      // A browser fires this event only in the other windows, so the test has to do it by hand.
      dispatchEvent(new StorageEvent('storage', { key }));
    }
    expect(document.body.classList).toContain('qx-theme-orvane-ruby-light');
    expect([theme.font(), theme.fontSize()]).toEqual(['sora', 'large']);
    expect(payloads('settings:update')).toEqual([]);
  });

  it('saves the mode alone when the system changes it', async () => {
    const theme = start({ theme: 'orvane-nordic', themeMode: 'dark' });
    await theme.init();
    tellMode('light');
    // Can be read at once: `setMode` applies the mode before it waits for anything.
    expect(theme.themeMode()).toBe('light');
    expect(payloads('settings:update')).toEqual([{ themeMode: 'light' }]);
    await theme.toggleMode();
    expect(theme.themeMode()).toBe('dark');
  });

  it('sends the icon of the latest theme only', async () => {
    const theme = start({});
    theme.applyLocal('orvane-royal', 'dark');
    theme.applyLocal('orvane-cobalt', 'dark');
    theme.applyLocal('orvane-ruby', 'light');
    // The newest icon loads first and the oldest last, so an older one that was still sent would
    // come after the right one.
    SlowImage.waiting.reverse().forEach((load) => load());
    await vi.waitFor(() => expect(payloads('window:updateIcon')).toHaveLength(1));
    // Gives the two older drawings time to finish. Without it, a surplus icon could arrive after
    // the check.
    await new Promise((resolve) => setTimeout(resolve));
    expect(payloads('window:updateIcon')).toEqual([
      { dataUrl: expect.stringMatching(/#d60047.*#d97706.*#ffffff/s) },
    ]);
  });
});
