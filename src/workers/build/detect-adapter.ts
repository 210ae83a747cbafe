/*
 * Tells how a workspace would be built without running anything; the framework is detected once
 * and passed on, so both answers agree.
 */
import { detectFramework } from '#node/toolchains/detect-framework';

import type { WorkerHandler } from '../runtime/run-worker';
import { selectAdapter } from './adapters';

export const detectAdapter: WorkerHandler<'build:detectAdapter'> = ({ workspaceDir }) => {
  const framework = detectFramework(workspaceDir);
  const { name: adapter, steps } = selectAdapter(framework, workspaceDir);
  return { framework, adapter, steps: steps.map(({ name }) => name) };
};
