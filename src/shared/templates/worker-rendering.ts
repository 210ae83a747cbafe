import { messageOf } from '#shared/errors';
import { renderBlock } from '#shared/templates/render';
import { templateRootOf, type TemplateRun } from '#shared/templates/template-root';
import { PATTERN_TIMEOUT_MESSAGE } from '#shared/templates/text-tools/patterns';

/** Templates in a window. A worker renders them, since only a worker can be stopped. */

export interface RenderRequest {
  readonly template: string;
  readonly run: TemplateRun;
  readonly secrets: Readonly<Record<string, string>>;
}

export type RenderAnswer = { readonly text: string } | { readonly error: string };

/** What a page's `Worker` offers, as far as it is needed here. */
interface RenderWorker {
  addEventListener(type: 'message', listener: (event: { data: RenderAnswer }) => void): void;
  addEventListener(type: 'error', listener: () => void): void;
  postMessage(request: RenderRequest): void;
  terminate(): void;
}

/** Covers the start of the worker as well. */
const TIME_LIMIT_MS = 3000;

/** The worker's side: answers a message. */
export function answerRenderRequest({ template, run, secrets }: RenderRequest): RenderAnswer {
  try {
    const root = templateRootOf(run, secrets);
    return { text: renderBlock(template, { value: root, root }) };
  } catch (error) {
    return { error: messageOf(error) };
  }
}

/** The page's side: renders one template in a new worker, and ends it. */
export async function renderInWorker(
  worker: RenderWorker,
  request: RenderRequest,
): Promise<string> {
  const { promise, resolve } = Promise.withResolvers<RenderAnswer>();
  const timer = setTimeout(() => resolve({ error: PATTERN_TIMEOUT_MESSAGE }), TIME_LIMIT_MS);
  worker.addEventListener('message', ({ data }) => resolve(data));
  worker.addEventListener('error', () => resolve({ error: 'Templates cannot be rendered now.' }));
  try {
    worker.postMessage(request);
    const answer = await promise;
    if ('error' in answer) throw new Error(answer.error);
    return answer.text;
  } finally {
    clearTimeout(timer);
    worker.terminate();
  }
}
