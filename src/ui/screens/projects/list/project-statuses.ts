import type { ProjectState } from '#shared/projects/project-state';

import type { IconName } from '../../../kit/icon/icons';

type Status = ProjectState['status'];

interface StatusLook {
  /** In the filter, which speaks of all projects in this state. */
  readonly label: string;
  /** Of the kit's tones; none where nobody has to look. */
  readonly tone: 'info' | 'warning' | 'danger' | 'success' | '';
  readonly icon: IconName;
  /** The card says why, in a sentence. */
  readonly hasDetail: boolean;
}

const look = (
  label: string,
  tone: StatusLook['tone'] = '',
  more: Partial<StatusLook> = {},
): StatusLook => ({ label, tone, icon: 'layers', hasDetail: true, ...more });

/** In the order in which the filter offers them. */
export const PROJECT_STATUSES: Readonly<Record<Status, StatusLook>> = {
  building: look('Building', 'info', { icon: 'bolt', hasDetail: false }),
  verifying: look('Running final checks', 'info', { icon: 'bolt' }),
  waiting: look('Waiting for your answer', 'warning', { icon: 'message' }),
  needs_attention: look('Needs attention', 'danger', { icon: 'alert' }),
  paused: look('Paused', 'warning'),
  ready: look('Ready to build', '', { hasDetail: false }),
  in_progress: look('Partly built', '', { hasDetail: false }),
  changed: look('Specs changed', 'warning'),
  unverified: look('Final checks not run', 'warning'),
  completed: look('Built', 'success'),
  no_specs: look('No specs yet', '', { hasDetail: false }),
};

export const STATUS_OPTIONS = Object.entries(PROJECT_STATUSES).map(([value, { label }]) => ({
  value,
  label,
}));
