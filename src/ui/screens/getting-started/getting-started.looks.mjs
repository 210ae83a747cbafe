/**
 * Sets up the states in which the getting-started page can be viewed, each with canned answers by
 * channel and, where those are not enough, steps to take on the page.
 */
const onboarding = (progress, role = 'operations') => ({
  schemaVersion: 1,
  progress,
  role,
  sampleDataInstalled: false,
  downloadDefaultModelApproved: true,
});
const workflow = {
  id: 'default-workflow',
  name: 'Default workflow',
  stepCount: 4,
  version: '1.0.0',
};
const answers = (progress, role) => ({
  'onboarding:status': () => onboarding(progress, role),
  'workflow:list': () => [workflow],
  'ollama:checkHealth': () => ({ reachable: false, isLocalTarget: true }),
});

export const address = '/getting-started';

export const looks = {
  role: { answers: answers('not_started', null) },
  engine: { answers: answers('in_progress') },
  workspace: {
    answers: answers('in_progress'),
    // Stored progress leads only as far as the engine step. The first click turns the download
    // off, and only then does the button read "Continue with cloud AI".
    act: async (page) => {
      await page.getByText('Download Default Model (Gemma)').click();
      await page.getByText('Continue with cloud AI').click();
    },
  },
  ready: { answers: answers('completed') },
  failed: {
    answers: {
      'onboarding:status': () => {
        throw new Error('The settings cannot be read. Restart Orvane and try again.');
      },
    },
  },
};
