import { normalizeActionPath } from '#shared/agent/action-path';
import { type AgentAction, factsOf } from '#shared/agent/actions';
import { inSingleBlanks } from '#shared/agent/texts';

/** Two actions with the same fingerprint want the same. */
export const agentActionFingerprint = (action: AgentAction): string =>
  [action.action, ...factsOf(action).sameAs(action)].join(':');

/** The whole of a file change, to know it again when it can only fail again. */
export const exactActionKey = (action: AgentAction): string =>
  JSON.stringify({
    ...action,
    thought: undefined,
    path: normalizeActionPath(action.path),
    new_path: normalizeActionPath(action.new_path),
  });

const SIGNATURE_CHARS = 2000;

/** Two observations with the same signature tell the same. */
export const observationSignature = (observation: string): string =>
  inSingleBlanks(observation.replaceAll('\r', '')).toLowerCase().slice(0, SIGNATURE_CHARS);
