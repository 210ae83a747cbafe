/**
 * Sample answers and page actions that show the categories page with a row hovered and with a
 * rename begun. The connectors spread as two, one, none and three over the four names.
 */
const NAMES = ['Imported APIs', 'Payments', 'Everything that customs wants to know', 'Sales'];
const answers = {
  'integrations:categories:list': () =>
    NAMES.map((name, index) => ({ id: `C${index}`, name, isDefault: index === 0, createdAt: '' })),
  'integrations:list': () =>
    [0, 0, 1, 3, 3, 3].map((index) => ({ id: `${index}`, category: NAMES[index] })),
};

export const address = '/integrations/categories';

export const looks = {
  content: { answers, act: (page) => page.getByText('Payments').hover() },
  rename: {
    answers,
    // Index 1 is Payments, the second name.
    act: async (page) => {
      await page.getByText('Payments').hover();
      await page.getByRole('button', { name: 'Rename category' }).nth(1).click();
    },
  },
};
