import { CAPABILITY_REQUIREMENTS } from '#shared/ai/model-capabilities';
import {
  MODEL_CAPABILITIES,
  type CapabilityGrant,
  type ModelCapability,
  type ModelProbeCheck,
} from '#shared/records/provider';

/** What is measured of a model, in the order in which its profile lists it. */
export const MODEL_PROBE_LABELS: Readonly<Record<ModelProbeCheck['id'], string>> = {
  structured_output: 'Structured output',
  context_retention: 'Context retention',
  tool_action: 'Tool selection',
  file_edit: 'Exact file edits',
  error_recovery: 'Error recovery',
  multi_step_reasoning: 'Multi-step reasoning',
};

/** Of a model that passed all checks, or, where there are none, that is said to be able to do it. */
const GRANT_DETAILS: Readonly<Record<ModelCapability, string>> = {
  general: 'Follows instructions and keeps earlier context.',
  coding: 'Passed every build check: structured actions, exact file edits and error recovery.',
  reasoning: 'Held a multi-step chain and corrected itself when told it was wrong.',
  vision: 'Accepts images alongside text.',
  embedding: 'Produces embedding vectors; it has no chat endpoint to measure.',
};

/** What a model can do, by what is said of it and by the checks that were made. */
export function deriveCapabilities(
  declared: readonly ModelCapability[],
  checks: readonly ModelProbeCheck[],
): CapabilityGrant[] {
  return MODEL_CAPABILITIES.flatMap((capability): CapabilityGrant[] => {
    const isDeclared = declared.includes(capability);
    const grant = { capability, detail: GRANT_DETAILS[capability] };
    const required = CAPABILITY_REQUIREMENTS[capability];
    if (required.length === 0) return isDeclared ? [{ ...grant, status: 'declared' }] : [];

    const made = required.flatMap((id) => checks.find((check) => check.id === id) ?? []);
    const failedChecks = made.filter(({ passed }) => !passed).map(({ id }) => id);
    const isMeasured = made.length === required.length;
    if (isMeasured && failedChecks.length === 0) return [{ ...grant, status: 'verified' }];
    if (!isDeclared) return [];
    if (!isMeasured) return [{ ...grant, status: 'declared', detail: 'Not measured yet.' }];
    const detail = `Did not pass ${labelsOf(failedChecks)}.`;
    return [{ ...grant, status: 'failed', detail, failedChecks }];
  });
}

/** "exact file edits, error recovery" */
export function labelsOf(checks: readonly ModelProbeCheck['id'][]): string {
  return checks.map((id) => MODEL_PROBE_LABELS[id].toLowerCase()).join(', ');
}
