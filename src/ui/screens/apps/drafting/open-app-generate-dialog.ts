import type { Dialog } from '@angular/cdk/dialog';

/** Has the AI make an app with its form and workflow, and opens it in the editor. */
export async function openAppGenerateDialog(_dialog: Dialog): Promise<void> {
  // AWAITED: the dialog that describes, asks and shows what was made.
  throw new Error('Apps cannot be written by AI yet. Create one, or import one from a file.');
}
