import { defaultCatalogConfig, type CatalogConfig } from '#shared/forms/catalog/catalog-config';
import type { AppFormField } from '#shared/records/app';

import { ONLY_FAILURES, wf } from '../../workflows/workflow-builder';
import { appStep } from '../app-step';

// People choose a design, and the form fills it in. A run only writes down what they saw.

interface DesignWorkflow {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly step: { readonly name: string; readonly description: string };
  /** The key of the field with the chosen design. */
  readonly field: string;
  readonly outputKey: string;
  readonly outputPath: string;
  /** What to do with the result, for the chat that started the run. */
  readonly advice: string;
}

export const designWorkflow = ({
  id,
  name,
  description,
  step,
  field,
  outputKey,
  outputPath,
  advice,
}: DesignWorkflow) =>
  wf(
    id,
    name,
    description,
    [
      appStep(1, step.name, 'TEMPLATE_RENDER', {
        description: step.description,
        timeoutSeconds: 60,
        inputs: {
          templates: [
            { template: `{{ ${field}.rendered }}`, format: 'html', outputKey, outputPath },
            { template: advice, format: 'markdown', outputKey: 'reply' },
          ],
        },
      }),
    ],
    {
      maxRetries: 0,
      timeoutMinutes: 5,
      notifications: ONLY_FAILURES,
    },
  );

interface DesignChoice extends Pick<
  CatalogConfig,
  'columns' | 'sortOptions' | 'preview' | 'defaultItemId'
> {
  readonly key: string;
  readonly label: string;
  readonly helpText: string;
  readonly collection: string;
}

export const designField = ({
  key,
  label,
  helpText,
  collection,
  ...config
}: DesignChoice): AppFormField => ({
  id: `field-${key}`,
  key,
  label,
  type: 'catalog',
  required: true,
  width: 'full',
  helpText,
  catalog: {
    ...defaultCatalogConfig(),
    source: { type: 'templates', mode: 'client', collection },
    layout: 'grid',
    // Few enough to fit beside the form. A pager shows the others.
    pageSize: 4,
    pageSizeOptions: [4, 8, 12],
    defaultSort: 'featured',
    searchable: true,
    showCategories: true,
    showTags: true,
    selectLabel: 'Use this design',
    ...config,
  },
});
