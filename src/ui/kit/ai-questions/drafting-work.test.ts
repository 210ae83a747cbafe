/*
 * Runs one drafting work through generate, clarify and generate again, with a mocked generate
 * command that records the arguments of each call.
 */
import { draftingWork } from './drafting-work';

const { signal } = new AbortController();

it('tells the model what each answer was asked for', async () => {
  const question = (id: string, label: string) => ({ id, label, required: false, kind: 'text' });
  const questions = [question('q1', 'Which format?'), question('q2', 'Which format?')] as never;
  const generate = vi.fn(async () => 'form');
  const work = draftingWork({ clarify: async () => ({ questions }), generate });
  // operationId does not reach the command: draftingWork builds a new request from the prompt,
  // providerId, model and answers, and leaves out the ones that are not set.
  const request = { prompt: 'A form', operationId: 'one' };
  await work.generate(request, signal);
  await work.clarify(request, signal);
  await work.generate({ ...request, answers: { q1: 'PDF', q2: 'A4' } }, signal);
  expect(generate.mock.calls).toEqual([
    [{ prompt: 'A form' }, signal],
    [{ prompt: 'A form', answers: { 'Which format?': 'PDF', 'Which format? (2)': 'A4' } }, signal],
  ]);
});
