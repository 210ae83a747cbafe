import type { WorkerHandlers } from '../runtime/run-worker';
import { chatCall } from './chat-call';
import { testConnection } from './connection-test/test-connection';
import { embedCall } from './embed-call';
import * as requests from './fixed-requests';

/** Everything that the main process asks of models. Whoever asks decides about failures. */
export const aiOperations: WorkerHandlers<'ai'> = {
  'ai:analyzePrompt': requests.analyzePrompt,
  'ai:generatePlan': requests.generatePlan,
  'ai:generateTasks': requests.generateTasks,
  'ai:executeTask': requests.executeTask,
  'ai:fixBuildErrors': requests.fixBuildErrors,
  'ai:fixDependencyConflict': requests.fixDependencyConflict,
  'ai:summarize': requests.summarize,
  'ai:clarifyWorkflow': requests.clarifyWorkflow,
  'ai:generateWorkflow': requests.generateWorkflow,
  'ai:chat': chatCall,
  'ai:embed': embedCall,
  'ai:testConnection': ({ provider }, { signal }) => testConnection(provider, signal),
};
