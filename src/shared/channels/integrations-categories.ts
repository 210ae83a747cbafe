/*
 * Declares the calls that list and change the categories of connectors. The keys of `commands` and
 * `contracts` match one to one, and each command sets its channel explicitly.
 */
import { answers, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type { ConnectorCategory } from '#shared/records/app';

export const events = eventGroup({});

/** The categories of connectors. */
export const commands = commandGroup('integrations', {
  categoriesList: { channel: 'integrations:categories:list' },
  categoriesCreate: { channel: 'integrations:categories:create' },
  categoriesUpdate: { channel: 'integrations:categories:update' },
  categoriesDelete: { channel: 'integrations:categories:delete' },
  categoriesMakeDefault: { channel: 'integrations:categories:make-default' },
});

const categorySchema = () => z.object({ id: z.string().min(1).max(200) });
/**
 * Trimming comes before the length checks: three spaces become an empty name and fail, and the 40
 * characters count what is left.
 */
const nameSchema = () => z.object({ name: z.string().trim().min(1).max(40) });

/**
 * `categoriesUpdate` merges both shapes, so it needs the id and the name together.
 * `categoriesMakeDefault` answers a list, not just the chosen category.
 */
export const contracts = () => ({
  categoriesList: answers<readonly ConnectorCategory[]>(),
  categoriesCreate: takes(nameSchema).answers<ConnectorCategory>(),
  /** Its connectors move with it. */
  categoriesUpdate: takes(() =>
    categorySchema().extend(nameSchema().shape),
  ).answers<ConnectorCategory>(),
  /** Its connectors move to the default category, which itself stays. */
  categoriesDelete: takes(categorySchema).answers<{ readonly ok: true }>(),
  categoriesMakeDefault: takes(categorySchema).answers<readonly ConnectorCategory[]>(),
});
