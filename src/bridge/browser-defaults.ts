/**
 * Keys by which a browser would print, reload, search, zoom, or open and close tabs. The page sees
 * them first and may use them; what it leaves does nothing.
 */
const BROWSER_KEYS = new Set([
  ...names('', 'F1 F3 F5 F6 F7 F12 BrowserHome BrowserRefresh'),
  ...names('alt+', 'home d e f'),
  ...names('shift+', 'escape'),
  ...names('control+', 'd e f g h j k l n o p r s t u w'),
  ...names('control+', '+ - = _ 0 1 2 3 4 5 6 7 8 9 tab f4 f5 pageup pagedown'),
  ...names('control+shift+', 'a b c d g i j k m n o p q r t w + - = _ tab delete'),
]);

/** Where the mouse has buttons for it too. On a Mac, these keys walk through words. */
const STEPS: Readonly<Record<string, number>> = {
  browserback: -1,
  browserforward: 1,
  ...(!navigator.platform.startsWith('Mac') && { 'alt+arrowleft': -1, 'alt+arrowright': 1 }),
};

function names(prefix: string, keys: string): string[] {
  return keys.split(' ').map((key) => prefix + key.toLowerCase());
}

/** Makes a window feel like an application's: no browser keys, no zoom, no menu of the browser. */
export function suppressBrowserDefaults(): void {
  addEventListener('keydown', (event) => {
    const name = nameOf(event);
    const steps = STEPS[name];
    if (steps && !event.defaultPrevented) history.go(steps);
    if (steps || BROWSER_KEYS.has(name)) event.preventDefault();
    if (event.key === 'Control') lockWheel();
  });
  addEventListener('contextmenu', (event) => event.preventDefault());
}

function nameOf({ altKey, ctrlKey, metaKey, shiftKey, key }: KeyboardEvent): string {
  const modifiers = [altKey && 'alt+', (ctrlKey || metaKey) && 'control+', shiftKey && 'shift+'];
  return modifiers.filter(Boolean).join('') + key.toLowerCase();
}

/** Turning the wheel with Control held zooms. A lasting listener would slow down all scrolling. */
function lockWheel(): void {
  const released = new AbortController();
  const { signal } = released;
  const release = () => released.abort();
  addEventListener('wheel', (event) => event.preventDefault(), { passive: false, signal });
  addEventListener('keyup', release, { signal });
  addEventListener('blur', release, { signal });
}
