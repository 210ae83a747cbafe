import { z } from 'zod';

import { commandGroup, eventGroup, notYet, takes } from '#shared/commands/declare';
import type { MappingPreview } from '#shared/steps/data/mapping-preview';

export const events = eventGroup({});

/** Trying out single steps of a workflow with stored data. */
export const commands = commandGroup('workflow', {
  mappingPreview: {},
  debugList: {},
  debugSave: {},
  debugClear: {},
  debugPreview: { callsPerMinute: 120 },
  debugHistory: {},
  debugCapture: { callsPerMinute: 60 },
});

const sourceSchemaSchema = () =>
  z.strictObject({
    version: z.literal(1),
    fields: z
      .array(
        z.strictObject({
          path: z.string().min(1).max(500),
          type: z.enum(['string', 'number', 'boolean', 'object', 'array', 'null']),
          required: z.boolean(),
        }),
      )
      .max(2000),
  });

export const contracts = () => ({
  /** Tries the rules of a data mapping on a sample. */
  mappingPreview: takes(() =>
    z.strictObject({
      mappings: z.unknown(),
      sourceSample: z.unknown(),
      priorResults: z.record(z.string(), z.unknown()).optional(),
      sourceSchema: sourceSchemaSchema().nullish(),
      sourceExpression: z.string().max(500).optional(),
      schemaMode: z.enum(['off', 'warn', 'strict']).optional(),
    }),
  ).answers<MappingPreview>(),
  debugList: notYet('Debugging workflows'),
  debugSave: notYet('Debugging workflows'),
  debugClear: notYet('Debugging workflows'),
  debugPreview: notYet('Debugging workflows'),
  debugHistory: notYet('Debugging workflows'),
  debugCapture: notYet('Debugging workflows'),
});
