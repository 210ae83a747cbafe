import { inject } from '@angular/core';
import { Router } from '@angular/router';

/** Goes with the navigation to a workspace, as its `info`: the file that is to be seen there first. */
export class WantedFile {
  constructor(
    /** Below the folder of the workspace. */
    readonly path: string,
  ) {}
}

/** For the workspace that the user arrives at. */
export function injectWantedFile(): string | undefined {
  const router = inject(Router);
  // The workspace is drawn when its page is, which may be after the navigation.
  const info = (router.currentNavigation() ?? router.lastSuccessfulNavigation())?.extras.info;
  return info instanceof WantedFile ? info.path : undefined;
}
