/*
 * Asks a model what it still needs to know about a project, then plans and creates that project,
 * at most once at a time for the same request. Running generations sit in a map under the id of
 * each operation that waits for them, so one generation can be found under several ids. A new
 * request first looks there by its id, then by its fingerprint, and starts work when neither finds
 * a plan it can share. Cancelling and the deadline both act through the generation's abort
 * controller. When the plan settles, in whichever way, its ids leave the map.
 */
import { messageOf } from '#shared/errors';
import type { Project } from '#shared/records/project';
import { extractJson } from '#shared/text/extract-json';
import {
  type ClarifyQuestion,
  normalizeClarifyQuestions,
} from '#shared/workflow/drafting/clarify-questions';

import { createLogger } from '../../core/logger';
import { createAiGateway } from '../../providers/gateway/ai-gateway';
import { resolveGenerationProviders } from '../../providers/generation-providers';
import { generatePlan } from './generate-plan';
import { GenerationProgress, PHASES } from './generation-progress';
import { clarifyMessages, PROJECT_CLARIFY_JSON_SCHEMA } from './plan-messages';
import type { PlanRequest, GenerationRequest } from './plan-request';

const log = createLogger('projects');

const QUESTIONS_WITHIN_MS = 45_000;
/**
 * The deadline's error message gives this limit in words, as 20 minutes, so the two have to change
 * together.
 */
const PLAN_WITHIN_MS = 20 * 60_000;

interface Generation {
  /** What was asked for. Who asks for the same waits for the same plan. */
  readonly fingerprint: string;
  /**
   * Grows as others join. The cleanup in `begin` walks this same set, so an id has to be in here
   * to be taken out of the map at the end.
   */
  readonly operationIds: Set<string>;
  readonly controller: AbortController;
  readonly progress: GenerationProgress;
  readonly project: Promise<Project>;
}

/** By each operation that waits for them. */
const generations = new Map<string, Generation>();

export const planGeneration = {
  /** What a model must still know to plan the project. Nothing when it cannot be asked. */
  async clarifyGenerate({
    prompt: written,
    providerId,
    model,
  }: PlanRequest): Promise<{ questions: ClarifyQuestion[] }> {
    // This and the choice of providers stand before the `try`: a blank prompt or a failure to
    // resolve providers reaches the caller, while a failed, late or unreadable answer just means
    // no questions.
    const prompt = described(written);
    const providers = resolveGenerationProviders(providerId, model, 'project_build');
    try {
      const signal = AbortSignal.timeout(QUESTIONS_WITHIN_MS);
      const answer = await createAiGateway(providers, { signal }).chat(
        clarifyMessages(prompt),
        [],
        undefined,
        true,
        PROJECT_CLARIFY_JSON_SCHEMA,
      );
      return { questions: normalizeClarifyQuestions(extractJson(answer)) };
    } catch (error) {
      log.warn('Project clarification failed; continuing without questions', {
        error: messageOf(error),
      });
      return { questions: [] };
    }
  },

  /** Plans and creates a project. Who asks twice for the same, as a double click does, gets one. */
  async generate({ prompt: written, operationId: given, ...rest }: GenerationRequest) {
    // The trimmed prompt goes into the fingerprint, so " a shop " and "a shop" are the same
    // request. A blank id gets a random one, since the map needs a key for each caller.
    const request = {
      ...rest,
      prompt: described(written),
      operationId: given.trim() || crypto.randomUUID(),
    };
    const { operationId } = request;
    const fingerprint = fingerprintOf(request);
    // Nothing is awaited between this lookup and the entry in the map, so two calls made in quick
    // succession cannot both start a plan.
    const known = generations.get(operationId);
    if (known && known.fingerprint !== fingerprint) {
      throw new Error('This generation request ID is already being used for a different project.');
    }
    if (known) return known.project;
    // A cancelled generation stays in the map until its promise settles. Skipping aborted ones
    // lets a new id start afresh at once instead of joining a plan that is about to fail.
    const running = generations
      .values()
      .find((each) => each.fingerprint === fingerprint && !each.controller.signal.aborted);
    if (!running) return begin(request, fingerprint).project;
    running.operationIds.add(operationId);
    generations.set(operationId, running);
    running.progress.tell(PHASES.joined);
    return running.project;
  },

  /** Nothing is left of a plan that was cancelled. */
  cancelGenerate(operationId: string): { cancelled: boolean } {
    const generation = generations.get(operationId);
    if (!generation) return { cancelled: false };
    // The phase is entered before the abort, while the generation is still registered. The
    // controller belongs to the whole generation, so this ends it for each operation that joined.
    generation.progress.enter(PHASES.cancelling);
    generation.controller.abort(new Error('Project generation cancelled by the user.'));
    return { cancelled: true };
  },
};

function described(prompt: string): string {
  const description = prompt.trim();
  if (!description) throw new Error('Describe the project you want to generate.');
  return description;
}

/**
 * Answers are sorted by key, so { b: "2", a: "1" } and { a: "1", b: "2" } give one fingerprint.
 * The operation id is left out, as it differs between callers who want the same plan.
 */
const fingerprintOf = ({ prompt, providerId, model, answers, location }: GenerationRequest) =>
  JSON.stringify([
    prompt,
    providerId ?? null,
    model ?? null,
    Object.entries(answers ?? {}).sort(([one], [other]) => (one < other ? -1 : 1)),
    location?.trim() ?? null,
  ]);

function begin(request: GenerationRequest, fingerprint: string): Generation {
  const operationIds = new Set([request.operationId]);
  const controller = new AbortController();
  const { signal } = controller;
  const progress = new GenerationProgress(operationIds);
  // An abort after the first has no effect, so whichever comes first, the user or the deadline,
  // decides the reason. `unref` keeps this timer from holding the process open.
  const deadline = setTimeout(() => {
    const advice = 'Choose a faster model or provide a more focused description, then try again.';
    controller.abort(new Error(`Project planning exceeded 20 minutes. ${advice}`));
  }, PLAN_WITHIN_MS).unref();
  const end = () => {
    clearTimeout(deadline);
    progress.end();
    for (const id of operationIds) generations.delete(id);
  };
  // `finally` calls `end` in a later microtask even when planning fails at once, so the entry made
  // below is there before it is deleted.
  const project = generatePlan(request, progress, signal).finally(end);
  const generation = { fingerprint, operationIds, controller, progress, project };
  generations.set(request.operationId, generation);
  return generation;
}
