/**
 * Opens the home page as a new user and waits for the welcome.
 */
export const address = '/home';
export const isNewUser = true;

export const looks = {
  welcome: { act: (page) => page.getByText('Start Guided Setup').waitFor() },
};
