/** What the main process sees of the screen. */
let capture;

export const address = '/logs';

export const looks = {
  region: {
    answers: {
      'logs:get': () => [],
      'session:status': () => ({ signedIn: true }),
      'assistant:captureScreen': () => capture,
    },
    act: async (page) => {
      const picture = await page.screenshot();
      // The answer to 'assistant:captureScreen' reads this variable at the moment it is asked, so
      // the picture has to be stored before the click that starts the report.
      capture = { mimeType: 'image/png', dataBase64: picture.toString('base64') };
      await page.getByTitle('Report a bug').click();
      await page.getByAltText('Captured screen preview').hover();
      await page.mouse.down();
      await page.mouse.move(120, 160);
      await page.mouse.up();
    },
  },
};
