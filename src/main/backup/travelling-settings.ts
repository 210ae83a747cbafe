import type { ImportStrategy } from '#shared/records/backup';
import { isRecord, type JsonRecord, parseJson } from '#shared/workflow/json-value';

import { costQualityService } from '../governance/cost-quality-service';
import { COST_STATE_KEY } from '../governance/cost-quality-state';
import { settingsRepo } from '../database/repos/settings-repo';
import { keepPasswordsFromOtherServers } from '../settings/notification-providers';
import { changeSettings, FIELD_KEYS } from '../settings/settings';
import { staysHere } from '../settings/stays-here';
import { confirmGuarded, isGuarded } from './guarded-settings';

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

/** Stores the settings of an archive, and returns how many. The user is asked about some of them. */
export async function importSettings(
  settings: JsonRecord,
  strategy: ImportStrategy,
): Promise<number> {
  const present = settingsRepo.all();
  const isKept = (key: string) =>
    Boolean(present[key]) && (strategy === 'merge' || (strategy === 'copy' && isGuarded(key)));
  const wanted = travellersOf(settings).filter(([key]) => !isKept(key));
  const guarded = wanted.filter(([key, value]) => isGuarded(key) && value !== present[key]);
  const isAllowed = await confirmGuarded(guarded.map(([key]) => key));
  const taken = isAllowed ? wanted : wanted.filter((setting) => !guarded.includes(setting));
  store(taken);
  return taken.length;
}

/** Puts the settings of a backup in place of today's. What it lacks had its default then. */
export function replaceSettings(settings: JsonRecord): void {
  const defaults = FIELD_KEYS.filter((key) => !(key in settings) && !staysHere(key));
  store(travellersOf(settings), defaults);
}

const travellersOf = (settings: JsonRecord): [string, string][] =>
  Object.entries(settings).filter(
    (entry): entry is [string, string] => typeof entry[1] === 'string' && !staysHere(entry[0]),
  );

function store(settings: readonly [string, string][], defaults: readonly string[] = []): void {
  const costState = settings.find(([key]) => key === COST_STATE_KEY)?.[1];
  if (costState !== undefined) takeInBudgets(costState);
  changeSettings(() =>
    keepPasswordsFromOtherServers(() => {
      defaults.forEach(settingsRepo.remove);
      for (const [key, value] of settings) if (key !== COST_STATE_KEY) settingsRepo.set(key, value);
    }),
  );
}

/** What was spent here still counts, and the budgets hold from the next call on. */
function takeInBudgets(costState: string): void {
  const { configuration } = Object(parseJson(costState));
  if (configuration) costQualityService.updateConfiguration(configuration);
}
