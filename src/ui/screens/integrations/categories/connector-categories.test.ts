/*
 * Runs the categories page against a fake bridge, from a refused new name to a confirmed deletion.
 * The steps build on each other: the page loads, the add fails, and the delete follows on the same
 * page. Each step settles before the next looks at the result.
 */
import { TestBed } from '@angular/core/testing';
import { provideRouter } from '@angular/router';

import { installFakeBridge } from '../../../services/window-bridge.fixture';
import { findControl, shownToasts } from '../../../services/window.fixture';
import { windowProviders } from '../../../shell/window-providers';
import ConnectorCategoriesComponent from './connector-categories';

const category = (id: string, isDefault: boolean) => ({ id, name: id, isDefault, createdAt: '' });

it('says where connectors go with their category, and keeps a name that was refused', async () => {
  const bridge = installFakeBridge();
  const categories = [category('Imported', true), category('Sales', false)];
  bridge.answer('integrations:categories:list', () => categories);
  // The second differs only in case, so it does not count towards "Sales"; the dialog below
  // therefore speaks of 1 connector.
  bridge.answer('integrations:list', () => [{ category: 'Sales' }, { category: 'sales' }]);
  bridge.answer('integrations:categories:create', () => {
    throw new Error('"Sales" already exists.');
  });
  TestBed.configureTestingModule({ providers: [...windowProviders, provideRouter([])] });
  const fixture = TestBed.createComponent(ConnectorCategoriesComponent);
  const page: HTMLElement = fixture.nativeElement;
  document.body.append(page);
  const settle = async () => {
    // Gives the answers of the bridge time to arrive before Angular is asked whether it is stable.
    await new Promise((resolve) => setTimeout(resolve, 20));
    await fixture.whenStable();
  };
  await settle();

  const field = page.querySelector('input');
  if (!field) throw new Error('There is no field for a new category.');
  field.value = 'Sales';
  field.dispatchEvent(new Event('input'));
  await settle();
  findControl('Add Category').click();
  await settle();
  expect(shownToasts()).toEqual(['Could not add category: "Sales" already exists.']);
  expect(field.value).toBe('Sales');

  // The default one has no such button.
  findControl('Delete category').click();
  await settle();
  expect(document.body.textContent).toContain(
    '1 connector filed here will move to "Imported". Nothing is deleted.',
  );
  // The confirming button of the dialog bears the same label as the button in the row, so this
  // second click is the one that agrees.
  findControl('Delete category').click();
  await settle();
  expect(bridge.payloadsOf('integrations:categories:delete')).toEqual([{ id: 'Sales' }]);
  bridge.remove();
});
