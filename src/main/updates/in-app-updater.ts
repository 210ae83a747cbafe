import type { Subscribe } from '../../desktop/desktop';

/**
 * Replaces an installed application by a newer one. Orvane runs from its own folder and has none:
 * there the browser loads the installer.
 */
export interface InAppUpdater {
  /** Downloads the release that a feed offers. Resolves at the end of the download. */
  download(feedUrl: string): Promise<void>;
  /** Ends the application and installs what was downloaded. */
  install(options?: { silent: boolean; relaunch: boolean }): void;
  /** In percent. */
  readonly onProgress: Subscribe<number>;
  readonly onDownloaded: Subscribe;
  readonly onFailed: Subscribe<unknown>;
}
