/*
 * Takes a request from prompt to saved project in a fixed order: checks, model answer, validation,
 * files and record, announcement. The progress object is told of each phase as it begins, and the
 * signal can end the work between the steps. Nothing is written before the plan has been
 * validated, so a failure up to then leaves nothing to clear away.
 */
import { serviceName } from '#shared/ai/provider-label';
import type { Project } from '#shared/records/project';
import { extractJson } from '#shared/text/extract-json';

import { recordAudit } from '../../audit/audit';
import { createLogger } from '../../core/logger';
import { createAiGateway } from '../../providers/gateway/ai-gateway';
import { formatAnswers } from '../../workflows/drafting/generate-workflow';
import { projectAgents } from '../build/choose-agents';
import { publishProject } from '../specs/spec-status';
import { normalizeGeneratedProject } from '../texts/generated-plan';
import { assertCreatable, createPlannedProject } from './create-planned-project';
import { type GenerationProgress, PHASES } from './generation-progress';
import type { GenerationRequest } from './plan-request';
import { PROJECT_PLAN_JSON_SCHEMA, planMessages } from './plan-messages';

const log = createLogger('projects');

/** Has a model plan a project, and creates it with all of its specs. Nothing stays of one that fails. */
export async function generatePlan(
  request: GenerationRequest,
  progress: GenerationProgress,
  signal: AbortSignal,
): Promise<Project> {
  // A clock that keeps running evenly when the system time is changed.
  const started = performance.now();
  const { prompt, providerId, model, answers, location, operationId } = request;
  const providers = projectAgents(request);
  // Comes before the model is asked: a bad location should not cost the wait for an answer.
  await assertCreatable(location);
  const details = formatAnswers(answers);
  progress.enter(PHASES.starting);
  log.info('Generating project', {
    operationId,
    providerOrder: providers.map((each) => `${serviceName(each)}:${each.model ?? 'default'}`),
    withDetails: details !== '',
  });

  progress.enter(PHASES.planning);
  // Each piece of the answer is reported through the callback, which shows waiting windows that
  // the model is at work.
  const answer = await createAiGateway(providers, { signal }).chat(
    planMessages(prompt, details),
    [],
    () => progress.hearAnswer(),
    true,
    PROJECT_PLAN_JSON_SCHEMA,
  );
  // A cancellation may arrive just as the answer is complete, and no later phase should be
  // announced then.
  signal.throwIfAborted();
  progress.enter(PHASES.validating);
  const plan = normalizeGeneratedProject(extractJson(answer), prompt);
  // An answer may be readable and still hold no specs; there would be nothing to build.
  if (plan.specs.length === 0) {
    throw new Error('The AI did not return any spec files. Try a more specific description.');
  }

  progress.enter(PHASES.saving);
  // An agent that Orvane chose is no choice of the user: the next build may take another one.
  const agent = {
    agentProviderId: providerId || null,
    agentModel: (providerId && model) || null,
  };
  // A model without a provider is not stored: a request with only the model "large" saves null for
  // both. The signal goes along, as writing the files can be cancelled too.
  const project = await createPlannedProject(plan, { location, agent, signal });
  // Announced only now, when folder, specs and record all exist.
  publishProject(project);
  progress.enter(PHASES.completed);
  const { id, name } = project;
  const specs = plan.specs.length;
  const skills = plan.skills.length;
  const ms = Math.round(performance.now() - started);
  log.info('Project generated', { operationId, name, specs, skills, ms });
  recordAudit({ action: 'Project Generated', newValue: { id, name, specs, skills } });
  return project;
}
