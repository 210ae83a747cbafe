const step = { id: 'read', name: 'Read the invoices', type: 'STRUCTURED_EXTRACT', description: '' };
const workflow = {
  id: 'look',
  name: 'Invoices',
  description: 'Reads what came in over night and tells the accountant.',
  category: 'General',
  schemaVersion: '1.0.0',
  workflowVersion: '1.4.2',
  enabled: true,
  createdAt: '2027-01-01T00:00:00.000Z',
  updatedAt: '2027-01-01T00:00:00.000Z',
  maxRetries: 3,
  continueOnFailure: false,
  executionMode: 'SEQUENTIAL',
  timeoutMinutes: 120,
  notifications: { onStart: false, onSuccess: true, onFailure: true, channels: [] },
  variables: {},
  steps: [{ ...step, order: 1, enabled: true, inputs: {}, outputs: {}, metadata: {} }],
};

const answers = {
  'workflow:get': () => workflow,
  'workflow:list': () => [],
  'workflow:history': () => [],
  'workflow:marketplaceBundle': () => '{}',
  'marketplace:categories': () => [{ id: 'finance', name: 'Finance', description: '' }],
  'marketplace:publicationInfo': () => null,
  'marketplace:sourceLockInfo': () => null,
};

const open = (page) => page.getByRole('button', { name: 'Publish' }).click();

export const address = '/workflows/look/edit';

export const looks = {
  first: { answers, act: open },
  again: {
    answers: {
      ...answers,
      'marketplace:publicationInfo': () => ({ itemId: 'IT1', lastPublishedVersion: '1.2.9' }),
    },
    act: open,
  },
  unknown: {
    answers: {
      ...answers,
      'marketplace:publicationInfo': () => {
        throw new Error('The marketplace could not be reached.');
      },
    },
    act: open,
  },
};
