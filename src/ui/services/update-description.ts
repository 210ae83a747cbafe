/*
 * Turns each status of an update into a title and a line of detail. The `switch` narrows `state`,
 * so a case can read the fields that its status has. There is no default branch: under strict null
 * checks, a new status without a case is a compile error.
 */
import type { UpdateState } from '#shared/records/update-state';

/** How the update stands, in words for the user. */
export function describeUpdateState(state: UpdateState): { title: string; detail: string } {
  switch (state.status) {
    case 'idle':
      return { title: 'Orvane is up to date', detail: 'No update is pending.' };
    case 'checking':
      return {
        title: 'Checking for updates',
        detail: 'Looking for a newer version of Orvane.',
      };
    case 'available':
      // `||` lets an empty first note fall back to the general sentence, just as a missing one
      // does.
      return {
        title: `Orvane ${state.version} is available`,
        detail:
          state.notes[0] || `You are on ${state.currentVersion}. Download it when convenient.`,
      };
    case 'downloading':
      // Progress counts to 100, not to 1: 41.6 shows as 42%. From 99.5 on, it already reads 100%.
      return {
        title: `Downloading Orvane ${state.version}`,
        detail: `${Math.round(state.progress)}% downloaded.`,
      };
    case 'installing':
      return {
        title: `Installing Orvane ${state.version}`,
        detail: 'Orvane will close and reopen automatically.',
      };
    case 'ready':
      return {
        title: `Orvane ${state.version} is ready to install`,
        detail: 'Restart when convenient to finish installing.',
      };
    case 'blocked':
      return {
        title: `Orvane ${state.version} is required`,
        detail: `Version ${state.minimumSupportedVersion} or newer is required before continuing.`,
      };
    case 'manual':
      return {
        title: `Orvane ${state.version} must be installed by hand`,
        detail:
          'The installer opened in your browser. Run it once the download finishes — your workspace and settings are kept.',
      };
    case 'error':
      return { title: 'Update did not complete', detail: state.message };
  }
}
