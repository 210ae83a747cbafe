/*
 * Evaluates mapping rules against sample data and reports values, errors and the layout of the
 * source in one answer. The request is first checked for size and number of rules, then dressed up
 * as a minimal run so that `evaluateMapping` and the template lookup can work on it as on a real
 * one. The rules are evaluated one after another under a shared time limit. A failing rule lands
 * in the error list, whereas a request over the limits is refused as a whole.
 */
import { messageOf } from '#shared/errors';
import { WORKFLOW_SCHEMA_VERSION } from '#shared/engine-defaults';
import {
  compareMappingSchemas,
  DATA_MAPPING_MAX_RULES,
  inferMappingSchema,
  normalizeMappingRules,
} from '#shared/steps/data/mapping-rules';
import type { MappingPreview, MappingPreviewRequest } from '#shared/steps/data/mapping-preview';
import type { TemplateRun } from '#shared/templates/template-root';
import { workflowFieldsSchema } from '#shared/workflow/definition';
import { cleanResultKey } from '#shared/workflow/result-key';
import { stableJson } from '#shared/workflow/stable-json';

import { sha256 } from '../../core/crypto';
import { lookupTemplateValue } from '../../step-kit/templates/render-template';
import { createBreather } from '../support/main-loop';
import { DEFAULT_SOURCE } from './data-mapping';
import { evaluateMapping, pathOf } from './evaluate-mapping';

const MAX_REQUEST_LENGTH = 250_000;
/** For all rules together: a preview follows what the user writes. */
const TIME_LIMIT_MS = 3000;

const TOO_SLOW = 'These rules take too long to preview. Use a smaller sample.';

/** Tries mapping rules on a sample, without a run and without its secrets. */
export const dataMappingService = {
  async preview(request: MappingPreviewRequest): Promise<MappingPreview> {
    // Comes first, so that an oversized request is neither normalized nor evaluated.
    if (JSON.stringify(request).length > MAX_REQUEST_LENGTH) {
      throw new Error(
        'Mapping preview data exceeds the 250 KB safety limit. Use a representative sample.',
      );
    }
    const { sourceSchema = null, schemaMode = 'off' } = request;
    const rules = normalizeMappingRules(request.mappings);
    if (rules.length > DATA_MAPPING_MAX_RULES) {
      throw new Error(`Mapping preview supports at most ${DATA_MAPPING_MAX_RULES} target rules.`);
    }
    const run = sampleRun(request);
    const signal = AbortSignal.timeout(TIME_LIMIT_MS);
    const breathe = createBreather({ signal, isCancelled: () => false });
    // One entry for each cleaned key: when two rules share a target, the later value replaces the
    // earlier one.
    const outputs = new Map<string, unknown>();
    const errors: MappingPreview['errors'][number][] = [];
    for (const rule of rules) {
      const key = cleanResultKey(rule.key);
      try {
        if (!key) throw new Error('Target key is invalid.');
        outputs.set(key, await evaluateMapping(rule, key, run, breathe));
      } catch (error) {
        // Once the time is up, whatever error a rule throws is reported as slowness, since the
        // abort is the likely cause.
        const message = signal.aborted ? TOO_SLOW : messageOf(error);
        // A key that cleans to nothing is reported as it was written, so that the user can find
        // the rule.
        errors.push({ key: key || rule.key, message });
      }
    }
    // The default points to `input.params`, which is where `sampleRun` puts the sample.
    const sourceExpression = request.sourceExpression?.trim() || DEFAULT_SOURCE;
    const source = lookupTemplateValue(pathOf(sourceExpression), run);
    const inferredSourceSchema = inferMappingSchema(source, sourceSchema);
    // The signature covers the rules and source settings but not the sample. Defaults are filled
    // in beforehand, so leaving out `schemaMode` gives the same signature as `off`.
    return {
      outputs: Object.fromEntries(outputs),
      errors,
      inferredSourceSchema,
      sourceCompatibility:
        sourceSchema && compareMappingSchemas(sourceSchema, inferredSourceSchema),
      signature: sha256(stableJson({ rules, sourceExpression, sourceSchema, schemaMode })),
    };
  },
};

/**
 * Builds the least that a template can look into. An object or array becomes `input.params` as it
 * is; null, text or a number gives an empty object there. Prior results are used directly, and the
 * secrets cache stays empty.
 */
function sampleRun({ sourceSample, priorResults = {} }: MappingPreviewRequest): TemplateRun {
  const id = 'mapping-preview';
  const name = 'Mapping preview';
  const step = { id, name, order: 1, type: 'DATA_MAPPING' } as const;
  return {
    task: {
      id,
      name,
      description: null,
      prompt: null,
      status: 'EXECUTING',
      workflowId: id,
      repositoryUrl: null,
      projectId: null,
      input: null,
    },
    workflow: workflowFieldsSchema.parse({
      id,
      name,
      schemaVersion: WORKFLOW_SCHEMA_VERSION,
      workflowVersion: '1.0.0',
      steps: [step],
    }),
    bag: {
      input: {
        message: '',
        files: [],
        image: null,
        attachments: [],
        attachmentSummary: '',
        params: typeof sourceSample === 'object' ? Object(sourceSample) : {},
      },
      prompt: '',
      attachments: [],
      attachmentSummary: '',
      results: priorResults,
      secretsCache: {},
    },
    settings: { maxRepairAttempts: 0, maxContextTokens: 1000 },
  };
}
