/*
 * Tests templates, their collections and the move of old catalogs against a temporary database,
 * with the real repositories in between. The tests rely on starting without each other's rows: the
 * first leaves a copy behind, and the second expects usage() to report a single template. Old data
 * that the repositories would not write is put in with plain SQL.
 */
import { expect, it } from 'vitest';

import type { CatalogItem } from '#shared/forms/catalog/catalog-item';
import { normalizeCatalogConfig } from '#shared/forms/catalog/catalog-config';
import type { AppFormField } from '#shared/records/app';

import { getRawDb } from '../../database/client';
import { useTemporaryDatabase } from '../../database/database.fixture';
import { appFormRepo } from '../../database/repos/app-form-repo';
import { appRepo } from '../../database/repos/app-repo';
import { appTemplateRepo } from '../../database/repos/app-template-repo';
import { workflowRepo } from '../../database/repos/workflow-repo';
import { migrateCatalogsToTemplates } from './catalog-migration';
import { templateCollectionService } from './template-collection-service';
import { templateService } from './template-service';

useTemporaryDatabase();

const template = { format: 'html', content: '<p>' } as const;
const catalogField = (source: object): AppFormField => ({
  id: 'design',
  key: 'design',
  label: 'Design',
  type: 'catalog',
  required: false,
  width: 'full',
  catalog: normalizeCatalogConfig({ source }),
});

it('keeps a template in service while something uses it', () => {
  const { id } = templateService.save({ name: ' Letter ', template });
  const save = (enabled: boolean) =>
    templateService.save({ id, name: 'Letter', template, enabled });
  const app = { id: 'AP1', name: 'Offers', workflowId: 'WF1', templateId: id };
  appRepo.upsert(app);
  // The id lies several levels down in a step, so the search has to go through the whole workflow.
  const json = JSON.stringify({ steps: [{ inputs: { templates: [{ templateId: id }] } }] });
  workflowRepo.upsert('WF1', 'Send', '1.0.0', true, json);

  expect(() => save(false)).toThrow(
    'This template is used by 1 active app (Offers) and 1 active workflow (Send). Disable or reassign',
  );
  // With both users disabled the template may be disabled, yet deleting it is still refused.
  appRepo.upsert({ ...app, enabled: false });
  workflowRepo.upsert('WF1', 'Send', '1.0.0', false, json);
  expect(save(false)).toMatchObject({ name: 'Letter', enabled: false });
  expect(() => templateService.remove(id)).toThrow('1 app (Offers) and 1 workflow (Send). Remove');

  appRepo.remove('AP1');
  workflowRepo.remove('WF1');
  // Nothing refers to the copy, and it is all that remove() has left to answer.
  const copy = templateService.duplicate(id);
  expect(templateService.remove(id)).toEqual([copy]);
});

it('tells which apps use a template, also through a collection', () => {
  const presentation = { collection: 'Signatures' };
  const { id } = templateService.save({ name: 'Plain', template, presentation });
  // Blanks and lower case must not keep the name from matching "Signatures".
  const source = { type: 'templates', collection: ' signatures ' };
  // The first field offers another collection, so the search may not stop there.
  const formFields = [catalogField({ ...source, collection: 'Cards' }), catalogField(source)];
  appRepo.upsert({ id: 'a', name: 'Picks', workflowId: 'w', formFields });
  appRepo.upsert({ id: 'b', name: 'Links', workflowId: 'w', templateId: id });
  // "Links" leads because apps that link the template are listed before those that offer its
  // collection.
  expect(templateService.usage()).toEqual([
    {
      templateId: id,
      appCount: 2,
      appNames: ['Links', 'Picks'],
      workflowCount: 0,
      workflowNames: [],
    },
  ]);
});

const design = (id: string, body?: string): CatalogItem => ({ id, title: id.toUpperCase(), body });

it('offers the designs of a collection, and installs a set again without copies', () => {
  // The middle item has no body, so 2 of 3 are stored. "b" stands before "a" to show that the
  // order of the set counts and not that of the ids.
  const set = [design('b', '1'), design('none'), design('a', '2')];
  expect(templateCollectionService.install('Cards', set, 'set')).toBe(2);
  // The second time meets the same ids, `set-b` and `set-a`, and replaces them.
  templateCollectionService.install('Cards', set, 'set');
  const extra = { name: 'C', template, presentation: { collection: 'CARDS ' } };
  // Saved twice without an id, this makes two templates. The disabled one is not offered, which
  // leaves 2 + 1 = 3.
  templateService.save(extra);
  templateService.save({ ...extra, enabled: false });

  expect(templateCollectionService.items('cards')).toMatchObject([
    { id: 'set-b', title: 'B', body: '1', bodyFormat: 'markdown' },
    { id: 'set-a' },
    { title: 'C', bodyFormat: 'html' },
  ]);
  expect(templateCollectionService.collections()).toEqual([{ name: 'CARDS', count: 3 }]);
});

it('moves old catalogs to templates, once', () => {
  const db = getRawDb();
  db.exec('CREATE TABLE catalogs (id TEXT PRIMARY KEY, name TEXT, items TEXT)');
  const add = db.prepare('INSERT INTO catalogs VALUES (?, ?, ?)');
  add.run('C1', 'Cards', JSON.stringify([design('a', '1')]));
  // One design without a body sends the whole catalog inline, while the other still becomes a
  // template.
  add.run('C2', 'Woods', JSON.stringify([design('oak'), design('ash', '2')]));
  // This text does not parse. The catalog is counted among the 3 but adds no template.
  add.run('C3', 'Broken', '[');

  // The old source is set past normalizeCatalogConfig, so that it reaches the column in its old
  // shape.
  const named = (catalogId: string, catalogName?: string) => ({
    ...catalogField({}),
    catalog: { source: { type: 'catalog', catalogId, catalogName, mode: 'client' } },
  });
  // In turn: a catalog that became a collection, one that went inline, an unknown id with a name,
  // and an unknown id without one.
  const fields = [named('C1'), named('C2'), named('C9', 'Gone'), named('C9')];
  appFormRepo.upsert({ id: 'f', name: 'F' });
  const store = db.prepare('UPDATE app_form_definitions SET fields_json = ? WHERE id = ?');
  store.run(JSON.stringify(fields), 'f');
  appFormRepo.upsert({ id: 'other', name: 'Other' });
  // The quoted word gets this row selected, but no catalog is named in it. The odd blanks would be
  // lost if it were parsed and written again.
  const untouched = '[ { "type" : "catalog" } ]';
  store.run(untouched, 'other');

  expect(migrateCatalogsToTemplates()).toEqual({ catalogs: 3, templates: 2, fieldsRewritten: 4 });
  expect(appFormRepo.get('f')?.fields.map(({ catalog }) => catalog?.source)).toMatchObject([
    { type: 'templates', collection: 'Cards', mode: 'client' },
    { type: 'inline', items: [{ id: 'oak' }, { id: 'ash' }] },
    { type: 'templates', collection: 'Gone' },
    { type: 'inline', items: [] },
  ]);
  const stored = db
    .prepare("SELECT fields_json FROM app_form_definitions WHERE id = 'other'")
    .get();
  expect(stored).toEqual({ fields_json: untouched });
  // "ash" was second in its catalog, but the order is counted among the designs with a body, where
  // it is first.
  expect(appTemplateRepo.get('tpl-C2-ash')?.presentation).toEqual({
    collection: 'Woods',
    sortOrder: 0,
  });
  expect(migrateCatalogsToTemplates().catalogs).toBe(0);
});
