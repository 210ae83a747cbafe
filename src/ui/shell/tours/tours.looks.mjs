/**
 * Brings the page into the tour states to be pictured, by pressing the same buttons and keys as a
 * user.
 */
const openHub = (page) => page.getByText('Tour Hub').click();
const press = (page, name) => page.getByRole('button', { name }).first().click();

async function follow(page, steps) {
  await openHub(page);
  await press(page, 'Start Tour');
  await page.waitForSelector('qx-tour-overlay section');
  // Each key press moves one step on, so 0 stays on the first step and 2 asks for the third.
  for (let step = 0; step < steps; step++) await page.keyboard.press('ArrowRight');
  await page.waitForTimeout(700);
}

export const address = '/home';

export const looks = {
  centred: { act: (page) => follow(page, 0) },
  beside: { act: (page) => follow(page, 2) },
  below: { act: (page) => follow(page, 4) },
  hub: {
    act: async (page) => {
      // Leaves a tour under way first, so that the hub has progress to show.
      await follow(page, 2);
      await page.keyboard.press('Control+/');
      await press(page, 'Product Tours');
    },
  },
  nothing: {
    act: async (page) => {
      await openHub(page);
      await page.getByLabel('Search product tours').fill('zebra');
      await press(page, 'Reset All Progress');
    },
  },
};
