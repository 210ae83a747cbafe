/*
 * Asks a model to rewrite a whole workflow from a plain-language request, and lets only a valid
 * result out. The answer is parsed and turned down early if its steps, variables or contract are
 * unusable. What remains becomes one or two drafts, which get back the settings that the model
 * left out and then go to healing, where the model can be asked again. Putting settings back has
 * to come before healing, because healing works on those same draft objects. The audit entry is
 * written only once the result counts as valid.
 */
import type { z } from 'zod';

import { messageOf, ValidationError } from '#shared/errors';
import { workflowContractSchema, type WorkflowDefinition } from '#shared/workflow/definition';
import {
  analyzeWorkflowDependencies,
  type BrokenReference,
  formatDependencyContext,
} from '#shared/workflow/dependency-analysis';
import type { JsonRecord } from '#shared/workflow/json-value';
import { workflowVariablesSchema } from '#shared/workflow/variables';
import { workflowSchema } from '#shared/workflow/workflow-schema';

import { recordAudit } from '../../audit/audit';
import { createLogger } from '../../core/logger';
import { createAiGateway } from '../../providers/gateway/ai-gateway';
import { resolveGenerationProviders } from '../../providers/generation-providers';
import { checkedDefinition } from '../edit-workflow';
import { nextVersion } from '../../records/stored-workflow';
import type { DraftRequest, DraftWait } from './draft-request';
import { askForWorkflow, healWorkflow } from './heal-workflow';
import { readAnswer, readingsOf } from './read-rewrite';
import { describeForms, describeSurroundings } from './surroundings';
import { preserveUnmentionedSettings } from './unmentioned-settings';

const log = createLogger('workflow-drafting');

const TASK =
  'You are Orvane, an expert workflow editor. Update the supplied Orvane workflow JSON according to the user request.\n' +
  'Return ONLY the complete updated workflow JSON.';

/**
 * Numbers come from the position, so a rule can be added or moved without renumbering; the first
 * becomes "1. Preserve the workflow id, ...".
 */
const RULES = [
  'Preserve the workflow id, schemaVersion, createdAt, name, workflowVersion, and compatible step inputs unless explicitly asked.',
  'If you replace, modify, or delete a step, analyze all downstream steps that reference its outputs (e.g. {{ results.oldStepOutput }}).',
  'You MUST adapt those downstream references to point to the newly produced output keys, or add the necessary intermediate step (such as AI_TRANSFORM or DATA_MAPPING) so no downstream step references missing outputs.',
  'Every template expression {{ results.X }} must reference an output produced by a PRECEDING step.',
  'NEVER leave broken result references in downstream templates or conditions.',
].map((rule, index) => `${index + 1}. ${rule}`);

/**
 * Has a model change a workflow as the user asks, and keeps all that it did not write about. The
 * answer passes every rule and is the next version of `current`. Nothing is stored.
 */
export async function refineWorkflow(
  { current, prompt: written, providerId, model }: DraftRequest & { readonly current: unknown },
  { signal }: DraftWait = {},
): Promise<WorkflowDefinition> {
  // A request of nothing but spaces trims to an empty string and fails here, before a provider is
  // resolved or a model is asked.
  const prompt = written.trim();
  if (!prompt) throw new Error('Describe what you want to update in this workflow.');
  // Throws a ValidationError when the current workflow does not fit the schema, so all later steps
  // can rely on a full definition.
  const previous = checkedDefinition(current);
  const gateway = createAiGateway(resolveGenerationProviders(providerId, model, 'automation'), {
    signal,
  });
  // Either part can be an empty string, for instance when no app starts this workflow; the filter
  // drops it so that no stray blank lines reach the prompt.
  const surroundings = [await describeSurroundings({ signal }), describeForms(previous.id)]
    .filter(Boolean)
    .join('\n\n');
  const answer = await askForWorkflow(gateway, {
    task: TASK,
    rules: ['', 'CRITICAL WORKFLOW INTEGRITY & DEPENDENCY RULES:', ...RULES],
    surroundings,
    title: '# Current workflow JSON',
    workflow: previous,
    request: [formatDependencyContext(previous), '', '# Requested update', prompt],
  });

  // What fails here ends the whole update: these errors are thrown to the caller and do not go
  // into the healing loop.
  const rewritten = readUpdate(answer);
  // The new version and time have to be set before the drafts are made: readingsOf copies id,
  // name, versions and both timestamps from this base over whatever the model wrote.
  const next = {
    ...previous,
    workflowVersion: nextVersion(previous),
    updatedAt: new Date().toISOString(),
  };
  const readings = readingsOf(next, rewritten, prompt, previous);
  // The drafts are changed in place, and the map only collects the names of what was put back.
  // Each reading needs this, since healing is given all of them.
  const preserved = readings.map((draft) =>
    preserveUnmentionedSettings(draft, previous, rewritten.steps),
  );
  // Only the first reading is logged: the one as the model wrote it if that could be parsed,
  // otherwise the completed one.
  if (preserved[0]?.length) {
    log.info('Kept settings the AI update did not mention.', { preserved: preserved[0] });
  }

  const { workflow, result } = await healWorkflow(gateway, readings, {
    prompt,
    surroundings,
    signal,
    previous,
    role: 'an expert workflow repair specialist',
    // Validation errors say what is wrong; the diagnostics, worked out from the first draft, add
    // which outputs a step could use in place of a missing one.
    describe: (errors, firstDraft) => [
      '# Validation errors to resolve:',
      ...errors,
      '',
      '# Broken reference diagnostics:',
      ...analyzeWorkflowDependencies(firstDraft).brokenReferences.map(describeBrokenReference),
      '',
      'Adapt the downstream step inputs or insert necessary transformation steps. Return ONLY valid workflow JSON.',
    ],
    notes: {
      invalid:
        'AI-updated workflow candidate failed initial validation, initiating self-healing loop',
      healed: 'AI-updated workflow successfully self-healed',
      failed: 'AI self-healing attempt failed',
    },
  });
  // Healing can also end with an invalid result, so this has to be tested before anything is
  // audited or returned. The full result travels with the error, next to the joined messages.
  if (!result.valid) {
    const faults = result.errors.map(({ message }) => message).join('; ');
    throw new ValidationError(
      `The AI-updated workflow failed validation (${faults}). Original workflow was preserved.`,
      result,
    );
  }

  const { id, name } = workflow;
  recordAudit({
    action: 'Workflow Refined With AI',
    newValue: { id, name, steps: workflow.steps.length },
  });
  return workflowSchema.parse(workflow);
}

/**
 * An input "body" of step "Mail" that reads results.summary, where only "text" and "table" come
 * before it, ends with "Available predecessor outputs: [text, table]".
 */
function describeBrokenReference(broken: BrokenReference): string {
  const { consumerStepName, inputKey, referencedKey, availablePredecessorKeys } = broken;
  return `- Step "${consumerStepName}" input "${inputKey}" references missing {{ results.${referencedKey} }}. Available predecessor outputs: [${availablePredecessorKeys.join(', ')}]`;
}

/** Broken variables or a broken contract cannot be mended by changing steps. */
function readUpdate(text: string): JsonRecord {
  let rewritten: JsonRecord;
  try {
    rewritten = readAnswer(text);
    // Who is asked to mend a workflow without steps makes up another one.
    if (!Array.isArray(rewritten.steps) || rewritten.steps.length === 0) {
      // The catch below wraps this one too, so an answer without steps gives the same advice to
      // rephrase as one that is not JSON.
      throw new Error('The AI did not return any steps.');
    }
  } catch (error) {
    throw new Error(
      `The AI's response could not be read as a workflow update (${messageOf(error)}). Try rephrasing your request, or choose a different model.`,
      { cause: error },
    );
  }
  // Both checks stand outside the try, so their messages reach the user as they are and not as an
  // unreadable response.
  check(rewritten, 'variables', workflowVariablesSchema, 'invalid workflow variables');
  check(rewritten, 'contract', workflowContractSchema, 'an invalid workflow contract');
  return rewritten;
}

function check(rewritten: JsonRecord, field: string, schema: z.ZodType, what: string): void {
  // A field that the model left out is fine, because readingsOf then keeps the value of the base.
  // One that is present but null is still checked.
  if (!Object.hasOwn(rewritten, field)) return;
  const { error } = schema.safeParse(rewritten[field]);
  if (!error) return;
  throw new Error(`The AI returned ${what}: ${error.issues[0]?.message ?? 'invalid definition'}`);
}
