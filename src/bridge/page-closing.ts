/**
 * Makes the browser ask before the window closes, so that the main process can refuse. Pages that
 * go somewhere by themselves, or load anew, are not asked.
 */
export function askBeforeClosing(): void {
  let leaves = false;
  navigation.addEventListener('navigate', ({ destination, downloadRequest }) => {
    leaves = !destination.sameDocument && downloadRequest === null;
  });
  addEventListener('beforeunload', (event) => {
    if (!leaves) event.preventDefault();
    // The main process may stop it from leaving.
    leaves = false;
  });
}
