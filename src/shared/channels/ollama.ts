import { MINUTE, commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({
  /** Progress of a model pull, carrying the model tag. */
  ollamaPullProgress: notYet(),
  /** The result of measuring a local model's capabilities (after installation or on request). */
  ollamaQualificationChanged: notYet(),
  /** The local models waiting for capability measurement and the one being measured. */
  ollamaQualificationQueue: notYet(),
  /** Progress of the local model runtime installation. */
  ollamaRuntimeProgress: notYet(),
});

/** The local model runtime, its catalogue and models. */
export const commands = commandGroup('ollama', {
  checkHealth: {},
  openDownloadPage: {},
  installRuntime: {
    timeLimit: 30 * MINUTE,
    keptAliveBy: events.ollamaRuntimeProgress,
    callsPerMinute: 3,
    refundable: true,
  },
  cancelInstall: {},
  getCatalog: {},
  qualifyModel: {},
  cancelQualification: {},
  estimateCustomTag: {},
  pullModel: { timeLimit: 30 * MINUTE, callsPerMinute: 5, refundable: true },
  cancelPull: {},
  deleteModel: {},
});

export const contracts = () => ({
  checkHealth: notYet('The local model runtime'),
  openDownloadPage: notYet('The local model runtime'),
  installRuntime: notYet('The local model runtime'),
  cancelInstall: notYet('The local model runtime'),
  getCatalog: notYet('The local model runtime'),
  qualifyModel: notYet('The local model runtime'),
  cancelQualification: notYet('The local model runtime'),
  estimateCustomTag: notYet('The local model runtime'),
  pullModel: notYet('The local model runtime'),
  cancelPull: notYet('The local model runtime'),
  deleteModel: notYet('The local model runtime'),
});
