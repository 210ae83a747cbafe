import { safeParse } from '../database/client';
import { settingsRepo } from '../database/repos/settings-repo';

const KEY = 'observability.agentRuns.v1';

/** How long and how much of the agents' traces is kept. */
export interface AgentRunSettings {
  readonly retentionDays: number;
  readonly maxRuns: number;
  /** Also keeps what agents read and wrote, redacted. */
  readonly captureContent: boolean;
}

export function readAgentRunSettings(): AgentRunSettings {
  return normalize(safeParse<unknown>(settingsRepo.get(KEY), {}));
}

export function writeAgentRunSettings(patch: Partial<AgentRunSettings>): AgentRunSettings {
  const settings = normalize({ ...readAgentRunSettings(), ...patch });
  settingsRepo.set(KEY, JSON.stringify(settings));
  return settings;
}

function normalize(stored: unknown): AgentRunSettings {
  const { retentionDays = 30, maxRuns = 200, captureContent } = Object(stored);
  return {
    retentionDays: boundedInteger(retentionDays, 1, 365),
    maxRuns: boundedInteger(maxRuns, 10, 2000),
    captureContent: captureContent === true,
  };
}

/** The whole part within the bounds; what is no number counts as the lower one. */
export function boundedInteger(value: unknown, min: number, max: number): number {
  if (typeof value !== 'number' || !Number.isFinite(value)) return min;
  return Math.min(max, Math.max(min, Math.trunc(value)));
}
