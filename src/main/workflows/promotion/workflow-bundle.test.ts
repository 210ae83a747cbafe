/*
 * Sends bundles through building, reading and installing against a temporary database, following a
 * template id and a workflow version from end to end. The first case installs the same bundle
 * twice under one id. The second hands over bare workflows and a bundle whose templates are
 * doubled, and expects the refused ones to store no workflow.
 */
import { expect, it } from 'vitest';

import { sampleStep, sampleWorkflow } from '#shared/workflow/samples';

import { useTemporaryDatabase } from '../../database/database.fixture';
import { appTemplateRepo } from '../../database/repos/app-template-repo';
import { workflowService } from '../workflow-service';
import { type Installation, installWorkflows } from './install-workflows';
import { buildWorkflowBundle, readWorkflowBundle } from './workflow-bundle';

useTemporaryDatabase();

const template = { format: 'text', content: 'Dear' } as const;
const letter = () => appTemplateRepo.upsert({ id: 'AT1', name: 'Letter', template });
const install = (value: unknown, installation: Installation) =>
  installWorkflows(readWorkflowBundle(value), installation);
const workflow = (inputs = {}) =>
  sampleWorkflow([sampleStep('wait', 'DELAY', { duration: 1, ...inputs })]);

it('replaces an earlier installation, which keeps its history', () => {
  letter();
  const bundle = buildWorkflowBundle(workflow({ templateId: 'AT1' }));
  const suffix = '(marketplace)';
  const { id } = install(bundle, { suffix, marketplaceItem: 'item' });
  const next = { suffix, marketplaceItem: 'item', existingId: id };
  expect(install(bundle, next)).toMatchObject({
    id,
    name: 'Sample (marketplace)',
    workflowVersion: '1.0.1',
    steps: [{ inputs: { templateId: expect.stringMatching(/^AT[\da-f]{20}$/) } }],
  });
  expect(workflowService.history(id)).toHaveLength(2);
  // These are AT1 and one installed copy, so the second installation added no template beside that
  // of the first.
  expect(appTemplateRepo.list()).toHaveLength(2);
});

it('installs a file that holds nothing but a workflow, if that needs nothing else', () => {
  const suffix = '(marketplace)';
  expect(install(workflow(), { suffix }).name).toBe('Sample (marketplace)');
  // Having AT1 in this very database does not help: a bare workflow that mentions a template is
  // refused without looking it up.
  letter();
  expect(() => install(workflow({ templateId: 'AT1' }), { suffix })).toThrow(
    'Ask the publisher to upload it',
  );
  const bundle = buildWorkflowBundle(workflow({ templateId: 'AT1' }));
  // AT1 now occurs twice, so two ids shrink to a set of one.
  const twice = { ...bundle, templates: [...bundle.templates, ...bundle.templates] };
  expect(() => install(twice, { suffix })).toThrow('contains duplicate template ids.');
  expect(workflowService.list()).toHaveLength(1);
});
