import {
  type AppSettings,
  FIELD_NAMES,
  type FieldInputs,
  type FieldName,
  type FieldValues,
  SETTING_FIELDS,
  type SettingsUpdate,
  readSettingFields,
} from '#shared/settings/app-settings';
import type { StoredField } from '#shared/settings/stored-fields';

import { getAppPaths } from '../core/paths';
import { withTransaction } from '../database/client';
import { settingsRepo } from '../database/repos/settings-repo';
import { getSingleAccounts, updateSingleAccounts } from './notification-accounts';
import { getProviderLists, updateProviderLists } from './notification-providers';
import { markRetrievalEpoch } from './retrieval-epoch';

const fields: {
  readonly [Name in FieldName]: StoredField<FieldValues[Name], FieldInputs[Name]> & {
    readonly key: string;
  };
} = SETTING_FIELDS;

/** Where they lie in the settings table. A setting that nobody has changed is not in there. */
export const FIELD_KEYS: readonly string[] = FIELD_NAMES.map((name) => fields[name].key);

/** The settings of the open profile, read anew each time. Secrets are never among them. */
export function getSettings(): AppSettings {
  const values = readSettingFields(settingsRepo.pick(FIELD_KEYS));
  return {
    ...values,
    workspaceRoot: values.workspaceRoot || getAppPaths().workspaces,
    ...getSingleAccounts(),
    ...getProviderLists(),
  };
}

/** Stores what the update holds, all of it or nothing, and returns the settings as they are then. */
export function updateSettings(update: SettingsUpdate): AppSettings {
  changeSettings(() => {
    for (const name of FIELD_NAMES) writeField(name, update[name]);
    updateSingleAccounts(update);
    updateProviderLists(update);
  });
  return getSettings();
}

/** Runs what writes stored settings, all of it or nothing, and tells those who follow them. */
export function changeSettings(write: () => void): void {
  const modelBefore = embeddingModel();
  withTransaction(() => {
    write();
    if (embeddingModel() !== modelBefore) markRetrievalEpoch();
  });
  const model = embeddingModel();
  if (model !== modelBefore) modelListeners.forEach((listener) => listener(model));
}

function writeField<Name extends FieldName>(name: Name, input: FieldInputs[Name] | undefined) {
  const text = input === undefined ? undefined : fields[name].write(input);
  if (text !== undefined) settingsRepo.set(fields[name].key, text);
}

const embeddingModel = () =>
  fields.embeddingModel.read(settingsRepo.get(fields.embeddingModel.key));

type ModelListener = (model: string | null) => void;
const modelListeners = new Set<ModelListener>();

/** Calls the listener inside the update that changes the model. Returns its removal. */
export function onEmbeddingModelChanged(listener: ModelListener): () => void {
  const own: ModelListener = (model) => listener(model);
  modelListeners.add(own);
  return () => void modelListeners.delete(own);
}

export const isQuitConfirmationEnabled = (): boolean => getSettings().confirmBeforeQuit;

export function setQuitConfirmationEnabled(enabled: boolean): void {
  updateSettings({ confirmBeforeQuit: enabled });
}
