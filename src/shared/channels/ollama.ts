import {
  MINUTE,
  answers,
  carries,
  commandGroup,
  eventGroup,
  takes,
} from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type {
  CustomTagEstimate,
  OllamaCatalog,
  OllamaPullProgress,
  OllamaRuntimeProgress,
  OllamaRuntimeStatus,
  QualificationOutcome,
  QualificationQueue,
} from '#shared/records/local-model';

export const events = eventGroup({
  ollamaPullProgress: carries<OllamaPullProgress>(),
  /** A local model was measured, after its installation or on request. */
  ollamaQualificationChanged: carries<QualificationOutcome>(),
  /** The local models waiting to be measured, and the one that is. */
  ollamaQualificationQueue: carries<QualificationQueue>(),
  /** Progress of the installation of the local model runtime. */
  ollamaRuntimeProgress: carries<OllamaRuntimeProgress>(),
});

/** The local model runtime, its catalogue and models. */
export const commands = commandGroup('ollama', {
  checkHealth: {},
  openDownloadPage: {},
  installRuntime: {
    timeLimit: 10 * MINUTE,
    keptAliveBy: events.ollamaRuntimeProgress,
    callsPerMinute: 3,
    refundable: true,
  },
  cancelInstall: {},
  getCatalog: {},
  qualifyModel: {},
  cancelQualification: {},
  estimateCustomTag: {},
  pullModel: {
    timeLimit: 30 * MINUTE,
    keptAliveBy: events.ollamaPullProgress,
    callsPerMinute: 5,
    refundable: true,
  },
  cancelPull: {},
  deleteModel: {},
});

/** Which runtime is meant, and what to send with each request. Without an address, that of the agent. */
const runtimeSchema = () =>
  z.object({
    baseUrl: z.string().min(1).max(2000).optional(),
    headers: z.record(z.string().max(128), z.string().max(16_384)).optional(),
  });
const tagSchema = () => z.object({ tag: z.string().min(1).max(120) });
const modelSchema = () =>
  runtimeSchema().extend({ ...tagSchema().shape, category: z.string().max(40).optional() });

export const contracts = () => ({
  checkHealth: takes(runtimeSchema).answers<OllamaRuntimeStatus>(),
  /** Opens the page of the runtime's publisher in the user's browser. */
  openDownloadPage: answers<void>(),
  /** Finds, installs and starts the runtime on this machine. A second call joins the first. */
  installRuntime: answers<{ readonly installed: true; readonly running: true }>(),
  cancelInstall: answers<{ readonly cancelled: boolean }>(),
  getCatalog: takes(runtimeSchema).answers<OllamaCatalog>(),
  /** Measures a model afresh. The result comes as an event. */
  qualifyModel: takes(modelSchema).answers<{ readonly queued: true }>(),
  cancelQualification: takes(modelSchema).answers<{ readonly cancelled: boolean }>(),
  estimateCustomTag: takes(tagSchema).answers<CustomTagEstimate>(),
  /** Installs a model. */
  pullModel: takes(modelSchema).answers<{ readonly tag: string }>(),
  cancelPull: takes(modelSchema).answers<{ readonly cancelled: boolean }>(),
  deleteModel: takes(modelSchema).answers<{ readonly success: boolean }>(),
});
