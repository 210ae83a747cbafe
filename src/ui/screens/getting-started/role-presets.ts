/*
 * Ties each onboarding role to the text and icon that present it and to the ids of the workflows
 * it begins with. Setup finds a preset by its role id and keeps those loaded workflows whose ids
 * the preset names. Roles may share a list: operations and finance both point to the same data
 * starter.
 */
import { DEFAULT_WORKFLOW_ID } from '#shared/engine-defaults';
import type { OnboardingRole } from '#shared/records/onboarding';

import type { IconName } from '../../kit/icon/icons';

interface RolePreset {
  /**
   * The key that Setup searches by. It takes the first match, so a second preset with the same id
   * would never be found.
   */
  readonly id: OnboardingRole;
  readonly label: string;
  readonly description: string;
  readonly icon: IconName;
  /**
   * An id with no loaded workflow behind it is passed over in silence. When none of them matches,
   * Setup recommends the default workflow instead.
   */
  readonly workflowIds: readonly string[];
}

/** They run at once, without an agent, a key or a connector. */
const STARTERS = {
  data: ['seed-wf-convert-studio'],
  letters: ['seed-wf-signature-studio'],
  site: ['seed-wf-profile-site'],
};

/** What each role begins with. */
export const OnboardingRolePresets: readonly RolePreset[] = [
  {
    id: 'developer',
    label: 'Software delivery',
    description:
      'Start with a transparent connector-to-report workflow that is safe to inspect and test.',
    icon: 'code',
    workflowIds: [DEFAULT_WORKFLOW_ID],
  },
  {
    id: 'operations',
    label: 'Operations',
    description: 'See how external records become a consistent operational report.',
    icon: 'bolt',
    workflowIds: STARTERS.data,
  },
  {
    id: 'support',
    label: 'Customer support',
    description: 'Learn the workflow builder through a clear data-to-report example.',
    icon: 'message',
    workflowIds: STARTERS.letters,
  },
  {
    id: 'marketing',
    label: 'Marketing',
    description: 'Transform connected data into a polished, reusable report.',
    icon: 'globe',
    workflowIds: STARTERS.site,
  },
  {
    id: 'finance',
    label: 'Finance and procurement',
    description:
      'Review a traceable external-data workflow before adapting it to governed sources.',
    icon: 'analytics',
    workflowIds: STARTERS.data,
  },
  {
    id: 'personal',
    label: 'Personal productivity',
    description: 'Explore an easy, credential-free workflow from input to visible result.',
    icon: 'user',
    workflowIds: STARTERS.site,
  },
];
