import type { ImportStrategy } from '#shared/records/backup';
import { isRecord, type JsonRecord, parseJson } from '#shared/workflow/json-value';

import { costQualityService } from '../governance/cost-quality-service';
import { COST_STATE_KEY } from '../governance/cost-quality-state';
import { settingsRepo } from '../database/repos/settings-repo';
import { changeSettings } from '../settings/settings';
import { staysHere } from '../settings/stays-here';

/** The settings that people take to another machine or profile. */
export const travellingSettings = (): Record<string, string> =>
  Object.fromEntries(
    Object.entries(settingsRepo.all())
      .filter(([key]) => !staysHere(key))
      .map(([key, value]) => [key, key === COST_STATE_KEY ? withoutHistory(value) : value]),
  );

function withoutHistory(costState: string): string {
  const state = parseJson(costState);
  return isRecord(state) ? JSON.stringify({ ...state, usage: [], decisions: [] }) : costState;
}

/** Stores settings of an archive or a backup, and returns how many. */
export function takeInSettings(settings: JsonRecord, strategy: ImportStrategy): number {
  const present = settingsRepo.all();
  const taken = Object.entries(settings).filter(
    (entry): entry is [string, string] =>
      typeof entry[1] === 'string' &&
      !staysHere(entry[0]) &&
      !(strategy === 'merge' && present[entry[0]]),
  );
  const costState = taken.find(([key]) => key === COST_STATE_KEY)?.[1];
  if (costState !== undefined) takeInBudgets(costState);
  changeSettings(() => {
    for (const [key, value] of taken) if (key !== COST_STATE_KEY) settingsRepo.set(key, value);
  });
  return taken.length;
}

/** What was spent here still counts, and the budgets hold from the next call on. */
function takeInBudgets(costState: string): void {
  const { configuration } = Object(parseJson(costState));
  if (configuration) costQualityService.updateConfiguration(configuration);
}
