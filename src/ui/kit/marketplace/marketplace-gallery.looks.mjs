/*
 * Describes four looks of the gallery over the list of workflows, each opened by its button and
 * fed with the answers of the marketplace screen's look of the same name.
 */
import { looks as screen } from '../../screens/marketplace/marketplace.looks.mjs';

const open = async (page) => {
  await page.getByRole('button', { name: 'Find in the marketplace' }).click();
  await page.getByRole('dialog').waitFor();
  await page.waitForTimeout(300);
};
const none = { 'workflow:list': () => [], 'workflow:runStats': () => [] };
/**
 * Spread last, the screen's answers win over the empty lists.
 */
const answers = (look) => ({ ...none, ...screen[look].answers });

export const address = '/workflows';

export const looks = {
  content: { answers: answers('content'), act: open },
  loading: { answers: answers('loading'), act: open },
  empty: { answers: answers('empty'), act: open },
  offline: { answers: answers('offline'), act: open },
};
