import { routes } from '../routes';

/** Begins to load the code of a screen that the user seems to go to. */
export function prefetchScreen(path: string): void {
  const route = routes.find((candidate) => `/${candidate.path}` === path);
  // If it fails, the navigation will tell.
  void Promise.resolve(route?.loadComponent?.()).catch(() => undefined);
}
