/*
 * Describes two looks of the updates section on the settings page, an available update and a
 * running download, each with made-up answers.
 */
import { stored } from '../settings.looks.mjs';

export { stored };

const versions = { version: '2.1.0', currentVersion: '2.0.0' };
const release = {
  ...versions,
  notes: ['Workflows start in half the time.', 'Backups hold the logs too.'],
  downloadUrl: null,
  releaseNotesUrl: null,
};
const look = (state) => ({
  answers: { 'update:check': () => state, 'update:state': () => state },
  async act(page) {
    // The notice may not be there: after half a second the failed click is swallowed and the look
    // goes on.
    await page.getByLabel('Dismiss the update notice').click({ timeout: 500 }).catch(Boolean);
    await page.locator('qx-updates-section').scrollIntoViewIfNeeded();
  },
});

export const address = '/settings';

export const looks = {
  available: look({ ...release, status: 'available', required: false }),
  downloading: look({ ...versions, status: 'downloading', progress: 62 }),
};
