/*
 * Checks how apps, their shared forms and templates, and the two kinds of category behave together
 * against a real database. Most tests store a record, store it again with fewer or other keys, and
 * look at what the second write kept. The cases turn on the difference between a key that is
 * absent, one that is null and one whose value cannot be used. Damaged columns are written with
 * raw SQL, past the repositories.
 */
import { expect, test, vi } from 'vitest';

import type { AppFormField, FormLayout } from '#shared/records/app';

import { getRawDb } from '../client';
import { useTemporaryDatabase } from '../database.fixture';
import { apiIntegrationRepo } from './api-integration-repo';
import { appCategoryRepo } from './app-category-repo';
import { appFormRepo } from './app-form-repo';
import { appRepo } from './app-repo';
import { appTemplateRepo } from './app-template-repo';
import { connectorCategoryRepo } from './connector-category-repo';

// The tests reuse ids and names such as 'a', 'AC1' and 'Sales', so they rely on starting without
// each other's rows.
useTemporaryDatabase();

const field = (id: string): AppFormField => ({
  id,
  key: id,
  label: id,
  type: 'text',
  required: false,
  width: 'full',
});
const layout: FormLayout = { mode: 'stepper', orientation: 'vertical', sections: [] };
const app = { id: 'a', name: 'A', workflowId: 'WF1' };

test('an app shows the linked form and template, and its own copies without them', () => {
  appFormRepo.upsert({ id: 'f', name: 'F', fields: [field('shared')], layout });
  appTemplateRepo.upsert({ id: 't', name: 'T', template: { format: 'html', content: '<p>' } });
  const own = { formFields: [field('own')], template: { format: 'text', content: 'x' } } as const;

  // The input carries its own fields and template as well as both links. The linked records win in
  // the result, but the own copies are stored too and matter once a link leads nowhere.
  const linked = appRepo.upsert({ ...app, ...own, formId: 'f', templateId: 't' });
  expect(linked).toMatchObject({
    enabled: true,
    category: null,
    formFields: [field('shared')],
    template: { format: 'html', content: '<p>' },
    formLayout: layout,
    previewMode: 'default',
    previewFormat: 'auto',
  });
  expect(appRepo.list()).toEqual([linked]);

  // Removing the form does not touch the app: formId still says 'f', and the lookup that now fails
  // lets the app's own fields show.
  appFormRepo.remove('f');
  expect(appRepo.get('a')).toMatchObject({ formId: 'f', formFields: own.formFields });
  // Without formId and templateId in the input both links are stored as null, so the own copies
  // show again although template 't' still exists.
  expect(appRepo.upsert({ ...app, ...own })).toMatchObject({ ...own, formId: null });
  appRepo.remove('a');
  expect(appRepo.get('a')).toBeNull();
});

test('saving an app again keeps its state, and its category until null clears it', () => {
  const { id: category } = appCategoryRepo.create('AC1', 'Sales');
  appRepo.upsert({ ...app, category, enabled: false, previewMode: 'result' });

  // The input has only id, name and workflowId. The absent keys reach the database as undefined,
  // which leaves the stored columns alone.
  expect(appRepo.upsert(app)).toMatchObject({ category, enabled: false, previewMode: 'result' });
  expect(appRepo.upsert({ ...app, category: null }).category).toBeNull();
  // A category is shown only if it starts with 'AC', so the plain name 'Sales' reads as null.
  expect(appRepo.upsert({ ...app, category: 'Sales' }).category).toBeNull();

  appRepo.upsert({ ...app, category });
  appCategoryRepo.remove(category);
  expect(appRepo.get('a')?.category).toBeNull();
});

test('a listing reads shared forms and templates once', () => {
  appFormRepo.upsert({ id: 'f', name: 'F' });
  appTemplateRepo.upsert({ id: 't', name: 'T' });
  for (let n = 0; n < 100; n++) {
    // Even numbers get no template, so the listing has to cope with linked and unlinked apps side
    // by side.
    appRepo.upsert({ ...app, id: `a${n}`, formId: 'f', templateId: n % 2 ? 't' : null });
  }
  // The spy starts after the writes and so counts the listing alone: one statement for the apps,
  // one for the forms and one for the templates, not one or two per app.
  const prepare = vi.spyOn(getRawDb(), 'prepare');
  expect(appRepo.list()).toHaveLength(100);
  expect(prepare).toHaveBeenCalledTimes(3);
});

test('a form keeps its layout, and a template its presentation until it is cleared', () => {
  appFormRepo.upsert({ id: 'f', name: 'F', layout, enabled: false });
  // A null layout is treated like an absent one, so the stored layout survives. Fields have no
  // such protection: left out, they become an empty list.
  expect(appFormRepo.upsert({ id: 'f', name: 'G', layout: null })).toMatchObject({
    name: 'G',
    fields: [],
    layout,
    enabled: false,
  });

  const store = (presentation?: unknown) =>
    appTemplateRepo.upsert({ id: 't', name: 'T', presentation }).presentation;
  const usable = { collection: 'Invoices', tags: ['a'.repeat(40)], sortOrder: 1 };
  // The name is trimmed, the tag of 50 characters is cut to 40, and the number, the blank tag and
  // the numeric badge are dropped, which leaves exactly the usable value.
  const given = { ...usable, collection: ' Invoices ', tags: ['a'.repeat(50), 2, ' '], badge: 7 };
  expect(store(given)).toEqual(usable);
  expect(store()).toEqual(usable);
  // Nothing usable remains of this input, so it clears the column as null does, unlike the call
  // without an argument.
  expect(store({ tags: [] })).toBeUndefined();
  // Puts a presentation back, so that the null below has something to clear.
  store(usable);
  expect(store(null)).toBeUndefined();
});

test('damaged columns read as empty', () => {
  appRepo.upsert(app);
  appFormRepo.upsert({ id: 'f', name: 'F', layout });
  appTemplateRepo.upsert({ id: 't', name: 'T', presentation: { badge: 'New' } });
  // The repositories write these columns through JSON.stringify, so broken text has to be put
  // there directly.
  getRawDb().exec(`UPDATE app_definitions SET form_json = '{', template_json = '';
    UPDATE app_form_definitions SET fields_json = '', layout_json = '{';
    UPDATE app_template_definitions SET template_json = '[', presentation_json = '{'`);
  const template = { format: 'markdown', content: '' };
  expect(appRepo.list()).toMatchObject([{ formFields: [], template }]);
  expect(appFormRepo.list()).toMatchObject([{ fields: [], layout: null }]);
  expect(appTemplateRepo.list()).toMatchObject([{ template, presentation: undefined }]);
});

test('app categories have names of their own', () => {
  appCategoryRepo.create('AC1', 'Sales');
  expect(() => appCategoryRepo.create('AC2', 'Sales')).toThrow();
  expect(appCategoryRepo.update('AC1', 'Orders')).toMatchObject({ id: 'AC1', name: 'Orders' });
  // 'AC2' does not exist because its creation failed above on the name that was taken.
  expect(() => appCategoryRepo.update('AC2', 'x')).toThrow('Category not found.');
  expect(appCategoryRepo.list()).toHaveLength(1);
});

test('connectors follow their category', () => {
  const categories = connectorCategoryRepo;
  categories.create('c1', 'Sales', true);
  categories.create('c2', 'Mail');
  for (const [id, category] of Object.entries({ a: 'Sales', b: 'Mail', c: 'Sales' })) {
    apiIntegrationRepo.upsert({ id, name: id, baseUrl: '', category });
  }

  // The rename also moves connectors a and c to 'Orders'. The names come in the order of the
  // connectors, each once, so a, b, c give 'Orders', 'Mail'.
  expect(categories.update('c1', 'Orders')).toMatchObject({ name: 'Orders', isDefault: true });
  expect(categories.usedCategoryNames()).toEqual(['Orders', 'Mail']);
  categories.setDefault('c2');
  expect(categories.list().map(({ isDefault }) => isDefault)).toEqual([false, true]);
  // Connectors a and c join b under 'Mail', which leaves a single name in use.
  categories.remove('c1', 'Mail');
  expect(categories.usedCategoryNames()).toEqual(['Mail']);

  // The lookup is by exact case.
  expect(categories.findByName('mail')).toBeNull();
  expect(categories.findByName('Mail')).toEqual(categories.get('c2'));
  // Removing an unknown category does nothing, whereas renaming one throws.
  categories.remove('none', 'x');
  expect(() => categories.update('none', 'x')).toThrow('Category not found.');
});
