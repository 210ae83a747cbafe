import type { ScanCalls } from '#shared/worker-calls/scan';

import { isYes } from '../../step-kit/input-values';
import { stepResultKey } from '../../step-kit/result-keys';
import { failIfStopped } from '../../step-kit/run-turn';
import type { StepHandler } from '../../step-kit/step-handler';
import { StepInputs } from '../../step-kit/step-inputs';
import { WorkThread } from '../../workers/work-thread';
import { buildFolder } from './build-inputs';

const MAX_SHOWN_FILES = 5;
/** The step's own time-out ends the scan long before. */
const TIMEOUT_MS = 24 * 60 * 60 * 1000;

/** Looks for credentials that were written into the run's files. */
export const handler: StepHandler = {
  type: 'SECURITY_SCAN',
  async execute(step, context) {
    const { log, bag, signal } = context;
    log.info('Running lightweight security scan for leaked secrets…');
    const findings = await findSecrets(buildFolder(context, 'Security scan'), signal);
    failIfStopped(context);
    bag.results[stepResultKey(step, 'securityFindings')] = findings;
    if (findings.length === 0) {
      log.info('Security scan passed: no obvious secrets detected.');
      return;
    }
    log.warn(
      `Security scan found ${findings.length} potential secret leak(s): ${findings.join(', ')}`,
    );
    if (!new StepInputs(step.inputs, context).isOn('failOnFindings')) return;
    const more = findings.length - MAX_SHOWN_FILES;
    const shown = `${findings.slice(0, MAX_SHOWN_FILES).join(', ')}${more > 0 ? ` (+${more} more)` : ''}`;
    throw new Error(
      `Security scan failed: ${findings.length} file(s) contain potential secret leaks — ${shown}`,
    );
  },
  summary: (settings) => ({
    failOnFindings: isYes(settings.inputs['failOnFindings']) ? 'yes' : 'no (warn only)',
    scope: 'workspace files (depth ≤ 6)',
  }),
};

async function findSecrets(root: string, signal: AbortSignal): Promise<readonly string[]> {
  const scan = new WorkThread<ScanCalls>('scan');
  const stop = () => scan.end();
  signal.addEventListener('abort', stop, { once: true });
  try {
    return await scan.call('secrets', { root }, { timeoutMs: TIMEOUT_MS });
  } catch (error) {
    // A scan that was stopped has found nothing.
    if (signal.aborted) return [];
    throw error;
  } finally {
    signal.removeEventListener('abort', stop);
    stop();
  }
}
