import type { StepType } from '#shared/step-types';
import { agentStepValidators } from '#shared/workflow/step-validators/agent-steps';
import { connectorStepValidators } from '#shared/workflow/step-validators/connector-steps';
import { dataStepValidators } from '#shared/workflow/step-validators/data-steps';
import { documentStepValidators } from '#shared/workflow/step-validators/document-steps';
import { gitStepValidators } from '#shared/workflow/step-validators/git-steps';
import { knowledgeStepValidators } from '#shared/workflow/step-validators/knowledge-steps';
import type { StepInputValidator } from '#shared/workflow/step-validators/rules';
import { runStepValidators } from '#shared/workflow/step-validators/run-steps';

/** What each type of step asks of its inputs. A type that accepts anything is not listed. */
export const STEP_INPUT_VALIDATORS: Readonly<Partial<Record<StepType, StepInputValidator>>> = {
  ...agentStepValidators,
  ...connectorStepValidators,
  ...dataStepValidators,
  ...documentStepValidators,
  ...gitStepValidators,
  ...knowledgeStepValidators,
  ...runStepValidators,
};
