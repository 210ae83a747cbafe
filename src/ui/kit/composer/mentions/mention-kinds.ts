/*
 * Plural names and icons by mention kind; the `Record` types make a kind without an entry a
 * compile error.
 */
import type { MentionKind } from '#shared/records/mention';

import type { IconName } from '../../icon/icons';

export const MENTION_KIND_PLURAL_LABELS: Readonly<Record<MentionKind, string>> = {
  app: 'Apps',
  workflow: 'Workflows',
  template: 'Templates',
  connector: 'Connectors',
};

export const MENTION_KIND_ICONS: Readonly<Record<MentionKind, IconName>> = {
  app: 'apps',
  workflow: 'workflow',
  template: 'file',
  connector: 'link',
};
