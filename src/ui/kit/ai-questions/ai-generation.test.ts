/*
 * Checks AiGeneration against a mocked work object, without a dialog or a model. prepare() builds
 * both and records the requests and the progress listeners, so the tests can see what was sent and
 * whether listening ended. They cover the way through the questions, the direct way, failures with
 * retries, and leaving during either phase.
 */
import { AiGeneration, type AiGenerateRequest, type AiProgress } from './ai-generation';

const question = (label: string, required = true) => ({
  id: label.toLowerCase(),
  label,
  required,
  kind: 'text' as const,
});

/**
 * By default two required questions surround an optional one.
 */
function prepare({ questions = [question('Who'), question('Why', false), question('When')] } = {}) {
  const requests: AiGenerateRequest[] = [];
  const listeners = new Set<(progress: AiProgress) => void>();
  const work = {
    emptyResultError: 'Nothing came.',
    clarify: vi.fn(async () => ({ questions })),
    generate: vi.fn(
      async (request: AiGenerateRequest, _signal: AbortSignal): Promise<string | null> => {
        // Only this default body records; a call answered by a `Once` mock leaves no entry in
        // `requests`.
        requests.push(request);
        return 'result';
      },
    ),
    onProgress: (listener: (progress: AiProgress) => void) => {
      listeners.add(listener);
      // Removing the listener here lets a test read from the size of the set whether the
      // generation unsubscribed.
      return () => void listeners.delete(listener);
    },
    cancel: vi.fn(async () => Promise.reject(new Error('Too late'))),
  };
  const generation = new AiGeneration(work);
  const start = (skipQuestions = false, location = '') =>
    generation.start({ request: Promise.resolve({ prompt: 'News' }), location, skipQuestions });
  return { generation, work, requests, listeners, start };
}

describe('AiGeneration', () => {
  it('asks first, and sends the answers with the very same text', async () => {
    const { generation, requests, start } = prepare();
    expect(await start()).toBeUndefined();
    // A blank answer counts as missing, so "When" is named. "Why" has no answer either, but it is
    // optional and later goes out as an empty text.
    generation.answers.set({ who: 'Me', when: ' ' });
    expect(await generation.answer()).toBeUndefined();
    expect(generation.error()).toBe('Please provide: When.');

    generation.answers.set({ who: 'Me', when: 'Now' });
    expect(await generation.answer()).toBe('result');
    const operationId = expect.any(String);
    expect(requests).toEqual([
      { prompt: 'News', answers: { Who: 'Me', Why: '', When: 'Now' }, operationId },
    ]);
  });

  it('tells apart questions that read the same', async () => {
    const questions = ['a', 'b'].map((id) => ({ ...question('Which format?'), id }));
    const { generation, requests, start } = prepare({ questions });
    await start();
    // Answers are sent under their labels, so equal labels would overwrite each other. The second
    // question, at index 1, gets the suffix "(2)".
    generation.answers.set({ a: 'PDF', b: 'A4' });
    await generation.answer();
    expect(requests[0]?.answers).toEqual({ 'Which format?': 'PDF', 'Which format? (2)': 'A4' });
  });

  it('goes on at once when there is nothing to ask, or nothing may be asked', async () => {
    const { work, requests, start } = prepare({ questions: [] });
    expect(await start()).toBe('result');
    expect(await start(true, '/home/me')).toBe('result');
    expect(work.clarify).toHaveBeenCalledTimes(1);
    // An empty location is left out of the request and so reads as undefined.
    expect(requests.map((request) => [request.answers, request.location])).toEqual([
      [undefined, undefined],
      [undefined, '/home/me'],
    ]);
  });

  it('says why nothing came, and tries again as the same operation', async () => {
    const { generation, work, start, listeners } = prepare();
    const failures = [
      ['IPC call to workflow:generate timed out after 9s', 'The AI stopped responding. Try again'],
      ['', 'Generation failed. Please try again.'],
      ['The model is gone.', 'The model is gone.'],
    ] as const;
    // A timeout gets the fixed advice, an empty message the fallback, and any other message is
    // shown as it is.
    for (const [message, told] of failures) {
      work.generate.mockRejectedValueOnce(new Error(message));
      expect(await start(true)).toBeUndefined();
      expect(generation.error()).toContain(told);
    }
    work.generate.mockResolvedValueOnce(null);
    await start(true);
    expect(generation.error()).toBe('Nothing came.');
    // Three rejections and one null make four calls, yet one operation id.
    const ids = new Set(work.generate.mock.calls.map(([{ operationId }]) => operationId));
    expect([ids.size, listeners.size, generation.busy()]).toEqual([1, 0, '']);
  });

  it('shows its own progress, runs once, and drops what comes after it was left', async () => {
    const { generation, work, start, listeners } = prepare();
    const answer = Promise.withResolvers<string>();
    work.generate.mockReturnValueOnce(answer.promise);
    // Not awaited, so the run stays open; the second start finds it busy and gives undefined.
    const result = start(true);
    expect(await start(true)).toBeUndefined();
    // generate is called only after the request promise has resolved, hence the wait.
    await vi.waitFor(() => expect(work.generate).toHaveBeenCalledTimes(1));
    const [{ operationId }, signal] = work.generate.mock.calls[0]!;
    for (const listener of listeners) {
      listener({ operationId, message: 'Half', percent: 50 });
      // Progress of another operation must not replace "Half".
      listener({ operationId: 'other', message: 'Other' });
    }
    expect(generation.progress()).toMatchObject({ message: 'Half', percent: 50 });

    expect(signal.aborted).toBe(false);
    // The mocked cancel rejects, so this line also proves that leave() does not fail with it.
    await generation.leave();
    expect(signal.aborted).toBe(true);
    expect(work.cancel).toHaveBeenCalledWith(operationId);
    expect(generation.progress().message).toBe('Cancelling…');
    answer.resolve('late');
    expect(await result).toBeUndefined();
  });

  it('begins nothing once it was left during the questions', async () => {
    const { generation, work, start } = prepare({ questions: [] });
    const result = start();
    // No operation id exists yet, so leaving only aborts the signal; make() sees that and stops
    // before generate.
    await generation.leave();
    expect(await result).toBeUndefined();
    expect(work.generate).not.toHaveBeenCalled();
  });
});
