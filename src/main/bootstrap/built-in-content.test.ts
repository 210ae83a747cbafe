/*
 * Seeds the default content into a temporary database and checks for each stored app that it has
 * no unusable parts, that its workflow can be read without errors and that its form can be saved.
 */
import { expect, it } from 'vitest';

import { readWorkflow } from '#shared/workflow/workflow-schema';

import { formService } from '../apps/forms/form-service';
import { unusableParts } from '../apps/runs/runnable-app';
import { useTemporaryDatabase } from '../database/database.fixture';
import { appRepo } from '../database/repos/app-repo';
import { workflowRepo } from '../database/repos/workflow-repo';
import { BUILT_IN_CONTENT } from './built-in-content';
import { seedDefaults } from './seed-defaults';

useTemporaryDatabase();

it('stores apps that are valid and can run', () => {
  seedDefaults();
  const apps = appRepo.list();
  // Without this, an empty list would pass, as the loop would check nothing.
  expect(apps.length).toBeGreaterThanOrEqual(BUILT_IN_CONTENT.length);
  for (const app of apps) {
    expect(unusableParts(app), app.name).toEqual([]);
    // A missing workflow is read as null, so readWorkflow has to judge it and JSON.parse does not
    // fail on undefined.
    const { errors } = readWorkflow(
      JSON.parse(workflowRepo.get(app.workflowId)?.jsonContent ?? 'null'),
    );
    expect(errors, app.name).toBeUndefined();
    // Also refuses rules and sections that name what is not there.
    const { name, formFields, formLayout } = app;
    formService.save({ name, fields: [...formFields], layout: formLayout });
  }
});
