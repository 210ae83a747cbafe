/*
 * Checks what a new version of a built-in app replaces and what it leaves alone. Each release
 * seeds the same sample app with the version in its texts, so the texts that stored reads back
 * tell which release wrote a record last. The phases of the test build on each other in one
 * database and cannot be reordered.
 */
import { setTimeout as wait } from 'node:timers/promises';

import { expect, it } from 'vitest';

import { appService } from '../apps/app-service';
import { formService } from '../apps/forms/form-service';
import { useTemporaryDatabase } from '../database/database.fixture';
import { appFormRepo } from '../database/repos/app-form-repo';
import { appRepo } from '../database/repos/app-repo';
import { appTemplateRepo } from '../database/repos/app-template-repo';
import { workflowRepo } from '../database/repos/workflow-repo';
import { wf } from '../workflows/workflow-builder';
import { appSeeder } from './built-in-content';
import { seed } from './seeders';

useTemporaryDatabase();

const content = (version: string) => ({ format: 'markdown' as const, content: version });

const release = (version: string) =>
  seed(
    appSeeder('Sample', 'seed.sampleVersion', version, () => ({
      id: 'app',
      name: `Sample ${version}`,
      description: '',
      category: 'Productivity',
      previewMode: 'result',
      workflow: wf('workflow', version, '', []),
      formId: 'form',
      fields: [],
      layout: { mode: 'default', orientation: 'vertical', submitLabel: version, sections: [] },
      template: { id: 'template', name: 'Report', description: '', template: content(version) },
      designs: {
        name: 'Cards',
        idPrefix: 'card',
        items: ['a', 'b'].map((id) => ({ id, title: id, body: version })),
      },
    })),
  );

const stored = () => ({
  app: appRepo.get('app')?.name,
  workflow: workflowRepo.list()[0]?.name,
  form: appFormRepo.get('form')?.layout?.submitLabel,
  report: appTemplateRepo.get('template')?.template.content,
  cards: ['card-a', 'card-b'].map((id) => appTemplateRepo.get(id)?.template.content),
});

it('brings a new version to all that nobody has changed', async () => {
  release('v1');
  // A record counts as changed when its two timestamps differ. A save in the same instant as the
  // seeding would leave them equal, and v2 would overwrite it.
  await wait(2);
  const [app, card] = [appRepo.get('app'), appTemplateRepo.get('card-a')];
  if (!app || !card) throw new Error('Nothing was stored.');
  appService.save({ ...app, name: 'Mine', enabled: false });
  appTemplateRepo.upsert({ ...card, template: content('mine') });
  release('v2');
  // Designs are judged one by one: card-a was changed and stays, while card-b moves on to v2. The
  // changed app does not hold back its workflow, form and report either.
  expect(stored()).toEqual({
    app: 'Mine',
    workflow: 'v2',
    form: 'v2',
    report: 'v2',
    cards: ['mine', 'v2'],
  });
  expect(appRepo.get('app')?.enabled).toBe(false);

  await wait(2);
  const form = appFormRepo.get('form');
  if (!form?.layout) throw new Error('The form is gone.');
  formService.save({ ...form, fields: [], layout: { ...form.layout, submitLabel: 'Go' } });
  appRepo.remove('app');
  release('v3');
  // The form was changed, so the workflow and the report, which are replaced only together with
  // it, stay at v2. The removed app has no row that could count as changed, and is written again.
  expect(stored()).toMatchObject({ app: 'Sample v3', workflow: 'v2', form: 'Go', report: 'v2' });
});
