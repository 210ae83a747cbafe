import type { Dialog } from '@angular/cdk/dialog';

import type { WorkflowStep } from '#shared/workflow/definition';

import { openDialog } from '../../../kit/dialog/open-dialog';

/** What the studio changes of a step: all of its inputs and metadata, the untouched ones too. */
export type MappingStudioResult = Pick<WorkflowStep, 'inputs' | 'metadata'>;

/** Resolves with what to store in the step, or with nothing when the user cancels. */
export async function openMappingStudioDialog(
  dialog: Dialog,
  step: WorkflowStep,
): Promise<MappingStudioResult | undefined> {
  const { DataMappingStudioComponent } = await import('./data-mapping-studio');
  return openDialog(dialog, DataMappingStudioComponent, {
    data: step,
    ariaLabel: `Data Mapping Studio for ${step.name}`,
  });
}
