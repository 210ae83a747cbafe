/*
 * Holds the fixed wording and icons for the details of a marketplace item as plain data, so that a
 * change of text needs no change of logic. The tabs, promises and kinds of content are the same
 * for each item. The checks are functions instead: each takes the item and gives back a fact, or
 * undefined when there is nothing to say about that item. Whoever shows them has to call them with
 * the item and drop the undefined results.
 */
import type { MarketplaceItem } from '#shared/records/marketplace';

import type { IconName } from '../../kit/icon/icons';

/**
 * The `as const` keeps each id a literal instead of a plain string, and the type below is built
 * from those literals. Without it, that type would widen to string and a misspelt tab would still
 * compile.
 */
export const DETAIL_TABS = [
  { id: 'overview', label: 'Overview & Features', icon: 'info' },
  { id: 'contents', label: 'Package Contents', icon: 'layers' },
  { id: 'permissions', label: 'Security & Permissions', icon: 'shield' },
  { id: 'publisher', label: 'Publisher Info', icon: 'user' },
] as const;
/**
 * Derived from the table, so a tab added or renamed there changes this union too. At present it is
 * 'overview' | 'contents' | 'permissions' | 'publisher'.
 */
export type DetailTab = (typeof DETAIL_TABS)[number]['id'];

/**
 * One row of icon, heading and sentence. Promises and checks share this shape, so the same markup
 * can show both.
 */
interface Fact {
  readonly icon: IconName;
  readonly title: string;
  readonly text: string;
}

/** What holds for every item. */
export const PROMISES: readonly Fact[] = [
  {
    icon: 'check',
    title: 'Validated package',
    text: 'Orvane validates the package structure and bundled dependencies before creating local resources.',
  },
  {
    icon: 'shield',
    title: 'Integrity checked',
    text: 'The downloaded package is checked against the server-provided SHA-256 digest before installation.',
  },
  {
    icon: 'sparkles',
    title: 'Package contents disclosed',
    text: 'Review the bundled apps, workflows, forms, and templates in the Package Contents tab.',
  },
  {
    icon: 'history',
    title: 'Capability review',
    text: 'Orvane asks for confirmation before installing workflows with powerful network, file, Git, or automation capabilities.',
  },
];

/**
 * Each `part` is one of the keys under which an item counts its `dependencies`, which lets a count
 * be looked up by row. The `line` is written to follow such a number, as in "3 custom apps
 * included", so it has no singular form.
 */
export const CONTENTS = [
  { part: 'apps', icon: 'apps', title: 'Applications', line: 'custom apps included' },
  {
    part: 'workflows',
    icon: 'workflow',
    title: 'Workflows & Pipelines',
    line: 'automated workflows included',
  },
  { part: 'forms', icon: 'list', title: 'Interactive Forms', line: 'input forms included' },
  {
    part: 'templates',
    icon: 'file',
    title: 'Templates & Layouts',
    line: 'document templates included',
  },
] as const;

/** What is checked when the item is installed, and what it asks of the user afterwards. */
export const CHECKS: readonly ((item: MarketplaceItem) => Fact | undefined)[] = [
  () => ({
    icon: 'check',
    title: 'Package integrity',
    text: 'The package body must match the authoritative digest returned by Orvane Core.',
  }),
  () => ({
    icon: 'check',
    title: 'Schema and dependency validation',
    text: 'Malformed content, missing references, and unsupported package structures are rejected.',
  }),
  () => ({
    icon: 'info',
    title: 'Runtime capabilities',
    text: 'Review the confirmation shown during installation for capabilities detected in this package.',
  }),
  ({ requiredSecrets: { length }, requiredSecrets }) =>
    length === 0
      ? undefined
      : {
          icon: 'key',
          title:
            length === 1
              ? 'Requires a secret after install'
              : `Requires ${length} secrets after install`,
          text: `Won't run until you configure: ${requiredSecrets.join(', ')}.`,
        },
  ({ allowFork }) =>
    allowFork
      ? {
          icon: 'unlock',
          title: 'Editable after install',
          text: 'You can change its logic freely once installed.',
        }
      : {
          icon: 'lock',
          title: 'Editing disabled by the publisher',
          text: "You can run it and configure its secrets/credentials, but can't change its logic — duplicate it first if you need to.",
        },
  ({ currentRelease }) =>
    currentRelease?.forceUpdate
      ? {
          icon: 'warning',
          title: 'This version is mandatory',
          text: "The publisher marked this release as required — an older installed copy won't run until updated to it.",
        }
      : undefined,
];
