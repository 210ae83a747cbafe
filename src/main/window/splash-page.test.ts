/*
 * Runs the real splash script in a bare context and reads back the colours and the status text
 * that it sets. The context offers only the few globals listed here, so a script that comes to use
 * another one needs it added.
 */
import { readFileSync } from 'node:fs';
import { createContext, runInContext } from 'node:vm';
import { expect, it, vi } from 'vitest';

/** The script of the splash page, in a page that has only what the script touches. */
function openSplash(search = '') {
  const colors: Record<string, string> = {};
  const status = { textContent: '', classList: { add() {}, remove() {} } };
  const page = createContext({
    document: {
      documentElement: {
        style: { setProperty: (name: string, value: string) => void (colors[name] = value) },
      },
      // Every id yields the same element, whichever one the script asks for.
      getElementById: () => status,
    },
    URLSearchParams,
    location: { search },
    addEventListener() {},
    clearInterval,
    setInterval,
    setTimeout,
  });
  runInContext(readFileSync('src/ui/splash/splash.js', 'utf8'), page);
  return { colors, status, run: (script: string) => runInContext(script, page) };
}

it('takes the colours of the theme, and those of the brand for a theme without its own', () => {
  const { colors, run } = openSplash('?theme=orvane-royal&mode=light');
  expect(colors).toMatchObject({
    '--bg': '#faf5ff',
    '--primary': '#7c3aed',
    '--p-glow': 'rgba(124, 58, 237, 0.35)',
    '--b-strong': 'rgba(216, 180, 254, 0.6)',
  });
  // Runs in the same context, so the new colours overwrite those in the record checked above.
  run('globalThis.applyTheme("orvane-obsidian", "light")');
  expect(colors).toMatchObject({ '--bg': '#f8fafc', '--primary': '#d97706' });
  run('globalThis.applyTheme("orvane-obsidian", "dark")');
  expect(colors).toMatchObject({ '--bg': '#070a0f', '--p-soft': 'rgba(245, 197, 24, 0.13)' });
});

it('goes through its status lines and begins again', () => {
  // Must come before the page opens, because the context takes over the timer functions as they
  // are at that moment.
  vi.useFakeTimers();
  const { status } = openSplash();
  vi.advanceTimersByTime(7 * 2400 + 340);
  expect(status.textContent).toBe('Loading AI providers');
  vi.useRealTimers();
});
