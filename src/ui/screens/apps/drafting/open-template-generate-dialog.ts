import type { Dialog } from '@angular/cdk/dialog';

import type { InputOf } from '#shared/commands/commands';

/** Has the AI write a template. Resolves with it, not stored yet, or with nothing when the user leaves. */
export async function openTemplateGenerateDialog(
  _dialog: Dialog,
): Promise<InputOf<'apps:templates:update'> | undefined> {
  // AWAITED: the dialog that describes, asks and shows what was written.
  throw new Error('Templates cannot be written by AI yet. Create one in the editor.');
}
