import type { GeneratedAppBundle } from '#shared/apps/generated-app';

import { NewAppStoring } from './new-app-storing';

it('stores the parts of a new app once, however often it has to try', async () => {
  const bundle = { app: { name: 'Offer' }, form: { id: 'AI', fields: [] } } as never;
  // Each rejection holds for one call; after it the function behind the mock answers.
  const apps = {
    upsertForm: vi.fn(async () => ({ id: 'AF1', fields: [] })),
    upsert: vi.fn(async (app: object) => app).mockRejectedValueOnce(new Error('Busy')),
  };
  const workflows = {
    create: vi.fn(async () => ({ id: 'WF1' })).mockRejectedValueOnce(new Error('Busy')),
  };
  const storing = new NewAppStoring(apps as never, workflows as never);
  // The first attempt stores the form and fails at the workflow. The second keeps the form, makes
  // the workflow and fails at the app. The third has only the app left to store.
  await expect(storing.store(bundle)).rejects.toThrow('Busy');
  await expect(storing.store(bundle)).rejects.toThrow('Busy');
  expect(await storing.store(bundle)).toMatchObject({ formId: 'AF1', workflowId: 'WF1' });
  expect(apps.upsertForm).toHaveBeenCalledTimes(1);
  // The id made up by the AI must not reach the store, which gives its own.
  expect(apps.upsertForm).toHaveBeenCalledWith(expect.not.objectContaining({ id: 'AI' }));
  expect(workflows.create).toHaveBeenCalledTimes(2);

  await storing.store({ ...(bundle as GeneratedAppBundle) });
  // Success has cleared what was remembered, so another bundle gets a form of its own.
  expect(apps.upsertForm).toHaveBeenCalledTimes(2);
});

it('leaves nothing of an app that was refused', async () => {
  const apps = {
    upsertForm: async () => ({ id: 'AF1', fields: [] }),
    upsert: async () => Promise.reject(new Error('Refused')),
    removeForm: vi.fn(),
  };
  const workflows = { create: async () => ({ id: 'WF1' }), remove: vi.fn() };
  const storing = new NewAppStoring(apps as never, workflows as never);
  await expect(storing.store({ app: {}, form: {} } as never)).rejects.toThrow('Refused');
  await storing.discard();
  // The second call finds nothing left to remove, so one removal each is expected.
  await storing.discard();
  expect(apps.removeForm.mock.calls).toEqual([['AF1']]);
  expect(workflows.remove.mock.calls).toEqual([['WF1']]);
});
