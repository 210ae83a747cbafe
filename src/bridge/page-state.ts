/*
 * Reads focus, colour scheme and work area afresh for each report, once at the start and then on
 * every event listened to. Nothing is compared with the report before, so equal ones can follow
 * each other.
 */
import type { PageState } from '#shared/bridge-messages';

/** Reports how the window stands whenever that may have changed. */
export function reportState(report: (state: PageState) => void): void {
  const dark = matchMedia('(prefers-color-scheme: dark)');
  const tell = () =>
    report({
      focused: document.hasFocus(),
      prefersDark: dark.matches,
      workArea: {
        left: coordinate('availLeft'),
        top: coordinate('availTop'),
        width: screen.availWidth,
        height: screen.availHeight,
      },
    });
  dark.addEventListener('change', tell);
  for (const event of ['focus', 'blur', 'resize'] as const) addEventListener(event, tell);
  document.addEventListener('visibilitychange', tell);
  tell();
}

/** The types do not know these yet. */
function coordinate(name: 'availLeft' | 'availTop'): number {
  const value: unknown = Reflect.get(screen, name);
  // Without the property, the work area is taken to begin at zero.
  return typeof value === 'number' ? value : 0;
}
