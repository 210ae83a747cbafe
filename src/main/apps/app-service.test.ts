import { beforeEach, expect, it } from 'vitest';

import type { AppFormField, FormLayout } from '#shared/records/app';
import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { useTemporaryDatabase } from '../database/database.fixture';
import { workflowService } from '../workflows/workflow-service';
import { appCategoryService } from './app-category-service';
import { appService } from './app-service';
import { formService } from './forms/form-service';

useTemporaryDatabase();

beforeEach(() => {
  workflowService.create(sampleWorkflow([sampleStep('wait', 'DELAY', { duration: 1 })]));
});

const field = (key: string, more: Partial<AppFormField> = {}): AppFormField => ({
  id: key,
  key,
  label: key.toUpperCase(),
  type: 'text',
  required: false,
  width: 'full',
  ...more,
});

it('keeps the form of an app in service while the app is', () => {
  const form = { name: ' Contact ', fields: [field('email')] };
  const { id: formId } = formService.save(form);
  const app = appService.save({ name: ' Offers ', workflowId: 'sample', formId });
  expect(app).toMatchObject({ name: 'Offers', enabled: true, formFields: [{ key: 'email' }] });

  const disable = () => formService.save({ ...form, id: formId, enabled: false });
  expect(disable).toThrow('This form is used by 1 active app (Offers). Disable or reassign');
  appService.save({ ...app, enabled: false });
  disable();
  expect(() => formService.remove(formId)).toThrow('This form is used by 1 app (Offers). Remove');
  expect(() => appService.save({ ...app, enabled: true })).toThrow(
    'Choose an enabled form for this app, or disable the app until the form is ready.',
  );
  expect(appService.duplicate(app.id)).toMatchObject({ name: 'Offers Copy', enabled: false });
});

it.each<[refusal: string, fields: AppFormField[], accentColor?: string]>([
  ['Form accent colour must be', [], '#16a34'],
  ['Field 2 needs a key.', [field('a'), { ...field('b'), key: ' ' }]],
  ['Field key "a" is duplicated.', [field('a'), { ...field('b'), key: ' a ' }]],
  ['"A" needs at least one option.', [field('a', { type: 'select', options: [' ', ''] })]],
  ['"A" is assigned to a section that no longer exists.', [field('a', { section: 's' })]],
  [
    'The form cannot be saved until its configuration is repaired. "A" references a missing page. "B" references a missing page. "C" references a missing page. "D" references a missing page. "E" references a missing page. 2 additional problem(s) need attention.',
    [...'abcdefg'].map((key) => field(key, { page: 'p' })),
  ],
])('refuses a form: %s', (refusal, fields, accentColor = ' #16A34A ') => {
  const layout: FormLayout = {
    mode: 'default',
    orientation: 'vertical',
    sections: [],
    accentColor,
  };
  expect(() => formService.save({ name: 'Form', fields, layout })).toThrow(refusal);
  expect(formService.list()).toEqual([]);
});

it('tells categories apart by their names', () => {
  const { id } = appCategoryService.create(' Finance ');
  expect(() => appCategoryService.create('finance')).toThrow('Category "finance" already exists.');
  expect(appCategoryService.rename(id, 'FINANCE')).toMatchObject({ name: 'FINANCE' });
});
