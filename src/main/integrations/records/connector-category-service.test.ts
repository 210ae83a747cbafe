/*
 * Runs the category service on a temporary database, so service and repositories are checked
 * together. Connectors are filed straight through their repository, which puts category names in
 * use that the service has not yet seen. The resulting list is read back as plain names, with the
 * default one marked.
 */
import { expect, test } from 'vitest';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { apiIntegrationRepo } from '../../database/repos/api-integration-repo';
import { connectorCategoryRepo } from '../../database/repos/connector-category-repo';
import { connectorCategoryService as categories } from './connector-category-service';

useTemporaryDatabase();

const file = (category: string) =>
  apiIntegrationRepo.upsert({ name: category, baseUrl: '', category }).id;
const names = () =>
  categories.list().map(({ name, isDefault }) => (isDefault ? `${name} (default)` : name));

test('adopts the names in use, and always has a default', () => {
  // These differ only in their inner spaces, so both normalize to one name and one category comes
  // of them.
  file('Dev  Tools');
  file('Dev Tools');
  expect(names()).toEqual(['Dev Tools', 'Imported APIs (default)']);
  expect(categories.resolveCategoryName('DEV tools ')).toBe('Dev Tools');
  expect(categories.resolveCategoryName('Brand New')).toBe('Imported APIs');
  expect(categories.resolveCategoryName()).toBe('Imported APIs');
});

test('takes the category of the usual name for the default', () => {
  // Neither is created as the default, so listing must choose one: the usual name wins over
  // "Mail", though that comes first.
  connectorCategoryRepo.create('1', 'Mail');
  connectorCategoryRepo.create('2', 'Imported APIs');
  expect(names()).toEqual(['Mail', 'Imported APIs (default)']);
});

test('connectors move with their category, and to the default one when it goes', () => {
  const { id, name } = categories.create('  Dev   Tools ');
  expect(name).toBe('Dev Tools');
  expect(() => categories.create('Dev Tools')).toThrow('"Dev Tools" already exists.');
  const connector = file(name);

  expect(categories.update(id, 'Tools')).toMatchObject({ id, name: 'Tools' });
  expect(categories.usageCount('Tools')).toBe(1);
  categories.makeDefault(id);
  expect(() => categories.remove(id)).toThrow('This is the default category');
  // The default has to pass to another category before this one can be removed.
  categories.makeDefault(categories.create('Other').id);
  categories.remove(id);
  // Removing an unknown id does nothing, whereas makeDefault() throws for it below.
  categories.remove('gone');
  expect(apiIntegrationRepo.get(connector)?.category).toBe('Other');
  expect(() => categories.makeDefault('gone')).toThrow('Category not found.');
  expect(names()).toEqual(['Imported APIs', 'Other (default)']);
});
