import type { Route, Router, Routes } from '@angular/router';

/** Links back to the screen that the user came from, which an address names in a parameter. */

const MAX_ADDRESS_LENGTH = 500;

/** The address if it leads to a screen of this application, else null. */
export function safeReturnUrl(router: Router, candidate: string | null | undefined): string | null {
  const url = candidate?.trim() ?? '';
  const isLocal = url.startsWith('/') && !url.startsWith('//') && !url.includes('\\');
  const isPlain =
    url.length <= MAX_ADDRESS_LENGTH && ![...url].some((character) => character < ' ');
  return isLocal && isPlain && matchTopLevelRoute(router.config, url) ? url : null;
}

/** "Back to Workflows" */
export function backLinkLabel(router: Router, returnUrl: string | null, fallback: string): string {
  if (!returnUrl) return fallback;
  const title = matchTopLevelRoute(router.config, returnUrl)?.route.title;
  if (typeof title !== 'string' || !title) return 'Back';
  const [, edited] = /^Edit\s+(.+)$/i.exec(title) ?? [];
  return `Back to ${edited?.toLowerCase() ?? title}`;
}

/** The screen at an address, with the pieces of its path. */
export function matchTopLevelRoute(
  routes: Routes,
  url: string,
): { readonly route: Route; readonly pieces: readonly string[] } | null {
  const pieces = piecesOf(url.replace(/[?#][^]*$/, ''));
  if (pieces.some((piece) => piece === '.' || piece === '..')) return null;
  const route = routes.find(({ path, redirectTo }) => {
    if (!path || path === '**' || redirectTo !== undefined) return false;
    const wanted = piecesOf(path);
    return wanted.length === pieces.length && wanted.every((name, at) => fits(name, pieces[at]));
  });
  return route ? { route, pieces } : null;
}

const piecesOf = (path: string) => path.split('/').filter(Boolean);

const fits = (wanted: string, piece = '') =>
  wanted === piece || (wanted.startsWith(':') && /^[\w.~-]+$/.test(piece));
