import type { ConfirmOptions } from '../../kit/confirm/confirm-dialog';

/** The list and the editor ask the same. */
export const deleteQuestion = (name: string): ConfirmOptions => ({
  title: 'Delete workflow?',
  message: `"${name}" will be permanently deleted. Tasks already created keep their copy, but it can no longer be selected.`,
  confirmText: 'Delete',
  danger: true,
});
