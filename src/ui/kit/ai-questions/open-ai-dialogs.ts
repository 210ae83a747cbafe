import type { Dialog } from '@angular/cdk/dialog';

import { openDialog } from '../dialog/open-dialog';
import type { AiGenerateConfig } from './ai-generate-config';
import type { AiUpdateDialogData } from './ai-update-dialog';

/**
 * Has the AI make something from the user's description. Resolves with it, or with nothing when the
 * user leaves. Nothing is stored.
 */
export async function openAiGenerateDialog<Result>(
  dialog: Dialog,
  config: AiGenerateConfig<Result>,
): Promise<Result | undefined> {
  const { AiGenerateDialogComponent } = await import('./ai-generate-dialog');
  return openDialog(dialog, AiGenerateDialogComponent, {
    data: config,
    ariaLabel: config.title,
  });
}

/**
 * Has the AI change what is open in an editor, as the user describes it. Resolves with what `run`
 * answered, or with nothing when the user leaves.
 */
export async function openAiUpdateDialog<Result>(
  dialog: Dialog,
  data: AiUpdateDialogData<Result>,
): Promise<Result | undefined> {
  const { AiUpdateDialogComponent } = await import('./ai-update-dialog');
  return openDialog(dialog, AiUpdateDialogComponent, {
    data,
    ariaLabel: data.title,
  });
}
