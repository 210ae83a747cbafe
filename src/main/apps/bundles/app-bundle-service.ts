import { readFile, stat } from 'node:fs/promises';

import { replaceFile } from '#node/files/replace-file';
import { messageOf } from '#shared/errors';
import { countFormInputFields } from '#shared/forms/count-fields';
import { allSteps } from '#shared/workflow/step-tree';
import type { AppDefinition } from '#shared/records/app';

import { desktop } from '../../../desktop/desktop';
import { recordAudit } from '../../audit/audit';
import { dialogParent } from '../../core/dialog-parent';
import { createLogger } from '../../core/logger';
import { databaseSourceService } from '../../data-sources/database-source-service';
import { appService } from '../app-service';
import { type AppBundle, installAppBundle, readAppBundle, writeAppBundle } from './app-bundle';

const log = createLogger('apps');

const MAX_BYTES = 5_000_000;
const FILTERS = [{ name: 'Orvane App Bundle', extensions: ['json'] }];

/** Apps as files. Both answer null when the user cancels. */
export const appBundleService = {
  async exportBundle(appId: string): Promise<{ readonly path: string } | null> {
    const app = appService.get(appId);
    if (!app) throw new Error('App not found.');
    const text = writeAppBundle(app);
    if (Buffer.byteLength(text) > MAX_BYTES) {
      throw new Error(
        'This app is larger than the 5 MB that can be imported. Shorten its templates or catalogs first.',
      );
    }
    const path = await desktop().dialogs.save(
      { title: 'Export app bundle', proposedPath: fileNameOf(app), filters: FILTERS },
      dialogParent(),
    );
    if (!path) return null;
    await replaceFile(path, text);
    recordAudit({ action: 'App Exported', newValue: { appId } });
    return { path };
  },

  /** Answers all apps. */
  async importBundle(): Promise<AppDefinition[] | null> {
    const [path] = await desktop().dialogs.open(
      { title: 'Import app bundle', choose: 'files', filters: FILTERS },
      dialogParent(),
    );
    if (!path) return null;
    const bundle = readAppBundle(await readJson(path));
    if (!(await agreesTo(bundle))) return null;
    installAppBundle(bundle, { suffix: '(imported)' });
    log.info('Imported app bundle', { name: bundle.app.name });
    return appService.list();
  },
};

function fileNameOf({ name }: AppDefinition): string {
  const slug = name
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '-')
    .replace(/^-|-$/g, '')
    .slice(0, 50);
  return `${slug || 'app'}.orvane-app.json`;
}

async function readJson(path: string): Promise<unknown> {
  try {
    if ((await stat(path)).size > MAX_BYTES) throw new Error('Bundle file is too large.');
    return JSON.parse(await readFile(path, 'utf8'));
  } catch (cause) {
    throw new Error(`Could not read bundle: ${messageOf(cause)}`, { cause });
  }
}

/** Steps that ask a database which this computer doesn't know. */
const stepsWithoutSource = ({ workflow, workflows }: AppBundle): string[] =>
  [workflow, ...workflows]
    .flatMap(({ steps }) => allSteps(steps))
    .filter(({ inputs: { connectionId } }) => {
      const isNamed = typeof connectionId === 'string' && connectionId !== '';
      return isNamed && !databaseSourceService.get(connectionId);
    })
    .map(({ name }) => `"${name}"`);

async function agreesTo(bundle: AppBundle): Promise<boolean> {
  const { app, form, workflow, templates } = bundle;
  const withoutSource = stepsWithoutSource(bundle);
  const fields = form && `${form.name} (${countFormInputFields(form.fields)} fields)`;
  const { button } = await desktop().dialogs.message(
    {
      kind: 'question',
      title: 'Import app bundle?',
      message: `Import "${app.name}"?`,
      detail: [
        `Workflow: ${workflow.name}`,
        `Form: ${fields ?? 'none'}`,
        `Templates: ${templates.length}`,
        ...(withoutSource.length > 0
          ? [
              `Not on this computer: the data source of ${withoutSource.join(', ')}. Choose another one in the workflow before you run the app.`,
            ]
          : []),
      ].join('\n'),
      buttons: ['Import', 'Cancel'],
      defaultButton: 0,
      cancelButton: 1,
    },
    dialogParent(),
  );
  return button === 0;
}
