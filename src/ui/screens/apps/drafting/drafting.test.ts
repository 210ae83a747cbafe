import type { GeneratedAppBundle } from '#shared/apps/generated-app';

import { draftingWork } from '../../../kit/ai-questions/drafting-work';
import { NewAppStoring } from './new-app-storing';

const { signal } = new AbortController();

it('tells the model what each answer was asked for', async () => {
  const question = (id: string, label: string) => ({ id, label, required: false, kind: 'text' });
  const questions = [question('q1', 'Which format?'), question('q2', 'Which format?')] as never;
  const generate = vi.fn(async () => 'form');
  const work = draftingWork({ clarify: async () => ({ questions }), generate });
  const request = { prompt: 'A form', operationId: 'one' };
  await work.generate(request, signal);
  await work.clarify(request, signal);
  await work.generate({ ...request, answers: { q1: 'PDF', q2: 'A4' } }, signal);
  expect(generate.mock.calls).toEqual([
    [{ prompt: 'A form' }, signal],
    [{ prompt: 'A form', answers: { 'Which format?': 'PDF', 'Which format? (2)': 'A4' } }, signal],
  ]);
});

it('stores the parts of a new app once, however often it has to try', async () => {
  const bundle = { app: { name: 'Offer' }, form: { id: 'AI', fields: [] } } as never;
  const apps = {
    upsertForm: vi.fn(async () => ({ id: 'AF1', fields: [] })),
    upsert: vi.fn(async (app: object) => app).mockRejectedValueOnce(new Error('Busy')),
  };
  const workflows = {
    create: vi.fn(async () => ({ id: 'WF1' })).mockRejectedValueOnce(new Error('Busy')),
  };
  const storing = new NewAppStoring(apps as never, workflows as never);
  await expect(storing.store(bundle)).rejects.toThrow('Busy');
  await expect(storing.store(bundle)).rejects.toThrow('Busy');
  expect(await storing.store(bundle)).toMatchObject({ formId: 'AF1', workflowId: 'WF1' });
  expect(apps.upsertForm).toHaveBeenCalledTimes(1);
  expect(apps.upsertForm).toHaveBeenCalledWith(expect.not.objectContaining({ id: 'AI' }));
  expect(workflows.create).toHaveBeenCalledTimes(2);

  await storing.store({ ...(bundle as GeneratedAppBundle) });
  expect(apps.upsertForm).toHaveBeenCalledTimes(2);
});
