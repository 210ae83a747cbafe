/*
 * Maps kinds of record to functions that make their ids. Most pass a fixed prefix to generateId
 * and so draw from one shared clock and set of numbers; chunks, metrics and worker calls use
 * makers with rules of their own. Nothing is made until an entry is called.
 */
import { randomUUID } from 'node:crypto';

import { generateChunkId, generateId, generateMetricId, generateWorkerCallId } from './generate-id';

/** A new id for each kind of record; the prefix tells the kind wherever the id appears. */
export const Id = {
  task: () => generateId('TK'),
  workflow: () => generateId('WF'),
  workflowVersion: () => generateId('WV'),
  workflowStep: () => generateId('ST'),
  workflowBranch: () => generateId('BR'),
  app: () => generateId('AP'),
  appForm: () => generateId('AF'),
  appTemplate: () => generateId('AT'),
  appCategory: () => generateId('AC'),
  apiIntegration: () => generateId('AI'),
  databaseConnection: () => generateId('DB'),
  schedule: () => generateId('SC'),
  emailTrigger: () => generateId('ET'),
  knowledgeDoc: () => generateId('KD'),
  knowledgeChunk: generateChunkId,
  provider: () => generateId('PV'),
  mcpServer: () => generateId('MC'),
  // Takes no part in the shared clock of generateId: a random UUID follows the prefix, so this id
  // has 38 characters instead of 14.
  taskStep: () => `TS${randomUUID()}`,
  taskAttachment: () => generateId('TA'),
  vibeMessage: () => generateId('VM'),
  vibeMemory: () => generateId('VY'),
  assistantSession: () => generateId('AS'),
  assistantMessage: () => generateId('AM'),
  auditEvent: () => generateId('AE'),
  fileChange: () => generateId('FC'),
  repairHistory: () => generateId('RH'),
  metric: generateMetricId,
  setting: () => generateId('SG'),
  workerCall: generateWorkerCallId,
  terminal: () => generateId('TR'),
  project: () => generateId('PJ'),
} as const;
