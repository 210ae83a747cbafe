import { detectFramework } from '#node/toolchains/detect-framework';

import { runWorker } from '../runtime/run-worker';
import { selectAdapter } from './adapters';
import { verifyBuild } from './verify-build';

runWorker<'build'>({
  'build:verify': verifyBuild,
  'build:detectAdapter'({ workspaceDir }) {
    const framework = detectFramework(workspaceDir);
    const { name: adapter, steps } = selectAdapter(framework, workspaceDir);
    return { framework, adapter, steps: steps.map(({ name }) => name) };
  },
});
