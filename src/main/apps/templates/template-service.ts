/*
 * Saves, deletes and copies templates, and tells what uses them. Two kinds of use can hold a
 * template back: an app whose `templateId` is its id, and a workflow whose JSON names it under
 * `templateId`. save() and remove() collect these with usersOf and let refuseWhileUsed throw
 * before anything is written. Use through a collection is reported by usage() alone. Changes end
 * with an audit record, written after the repository has taken them.
 */
import type { AppTemplateDefinition, TemplateUsage } from '#shared/records/app';
import { parseJson } from '#shared/workflow/json-value';

import { recordAudit } from '../../audit/audit';
import { Id } from '../../core/ids';
import { appRepo } from '../../database/repos/app-repo';
import { type AppTemplateInput, appTemplateRepo } from '../../database/repos/app-template-repo';
import { workflowRepo } from '../../database/repos/workflow-repo';
import { installationReceiptForResource } from '../../records/installation-receipts';
import { usageLabel } from '../../records/usage-label';
import { idsUnder } from '../../records/workflow-references';
import { copyName } from '../copy-name';
import { offersCollection } from './offers-collection';

export interface TemplateInput extends Omit<AppTemplateInput, 'id'> {
  /** Absent for a new template. */
  readonly id?: string | undefined;
  readonly template: AppTemplateDefinition['template'];
}

/** The templates that turn results into documents. One that something uses stays in service. */
export const templateService = {
  list: appTemplateRepo.list,

  /** The marketplace updates its own templates, also those that nobody may edit. */
  save({ id, ...input }: TemplateInput, { byMarketplace = false } = {}): AppTemplateDefinition {
    const { name, description = '', enabled = true } = input;
    // Only an explicit `allowFork: false` on the receipt stops an edit. A template without a
    // receipt passes, and so does a new one, which has no id to look up.
    if (
      !byMarketplace &&
      id &&
      installationReceiptForResource(id, 'TEMPLATE')?.allowFork === false
    ) {
      throw new Error(
        'This template was installed from the Marketplace with editing disabled by its publisher.',
      );
    }
    // Comes before the trimming below, so a name of blanks fails here and is not stored as an
    // empty one.
    validateTemplateInput(input);
    // Only enabled apps and workflows stand in the way of disabling, whereas remove() counts the
    // disabled ones too.
    if (id && !enabled) {
      refuseWhileUsed(
        usersOf(id).filter((user) => user.enabled),
        'active ',
        'Disable or reassign those references before disabling the template.',
      );
    }
    // The input is spread first so that the trimmed and defaulted values replace the raw ones. An
    // empty id gets a new one, just like an absent id.
    const template = appTemplateRepo.upsert({
      ...input,
      id: id || Id.appTemplate(),
      name: name.trim(),
      description: description.trim(),
      enabled,
    });
    const action = id ? 'App Template Updated' : 'App Template Created';
    recordAudit({ action, newValue: { id: template.id, name: template.name } });
    return template;
  },

  /** Answers the templates that are left. */
  remove(id: string): AppTemplateDefinition[] {
    // Goes first so that an unknown id fails with "Template not found." and not with a silent
    // delete.
    existing(id);
    refuseWhileUsed(usersOf(id), '', 'Remove those references before deleting it.');
    appTemplateRepo.remove(id);
    recordAudit({ action: 'App Template Deleted', oldValue: { id } });
    return appTemplateRepo.list();
  },

  /** The copy belongs to no collection. */
  duplicate(sourceId: string): AppTemplateDefinition {
    const { name, description, enabled, template } = existing(sourceId);
    const copy = appTemplateRepo.upsert({
      id: Id.appTemplate(),
      name: copyName(name),
      description,
      enabled,
      template,
    });
    recordAudit({
      action: 'App Template Duplicated',
      newValue: { id: copy.id, sourceId, name: copy.name },
    });
    return copy;
  },

  /** What uses each template. An app uses all templates of a collection that it offers. */
  usage(): TemplateUsage[] {
    const apps = appRepo.list();
    // Fetched before the loop, so the JSON of each workflow is parsed once and not again for each
    // template.
    const workflows = workflowsWithTemplates();
    return appTemplateRepo.list().map(({ id, presentation }) => {
      const linked = apps.filter(({ templateId }) => templateId === id);
      const offering = apps.filter((app) => offersCollection(app, presentation?.collection));
      // Both lists hold the same objects from `apps`, so an app that links the template and also
      // offers its collection counts once. Two apps that share a name still count as two, because
      // the names are taken after the duplicates are gone.
      const appNames = [...new Set([...linked, ...offering])].map(({ name }) => name);
      const workflowNames = workflows
        .filter(({ templateIds }) => templateIds.has(id))
        .map(({ name }) => name);
      return {
        templateId: id,
        appCount: appNames.length,
        workflowCount: workflowNames.length,
        appNames,
        workflowNames,
      };
    });
  },
};

/** Fails for a template that nothing could be made of. */
export function validateTemplateInput({
  name,
  template,
}: Pick<TemplateInput, 'name' | 'template'>): void {
  if (!name.trim()) throw new Error('Template name is required.');
  if (!template.content.trim()) throw new Error('Template content is required.');
}

function existing(id: string): AppTemplateDefinition {
  const template = appTemplateRepo.get(id);
  if (template) return template;
  throw new Error('Template not found.');
}

interface TemplateUser {
  readonly kind: 'app' | 'workflow';
  readonly name: string;
  readonly enabled: boolean;
}

/**
 * Disabled users are in the list with their state, and the caller decides whether they count.
 */
const usersOf = (id: string): TemplateUser[] => [
  ...appRepo
    .list()
    .filter(({ templateId }) => templateId === id)
    .map(({ name, enabled }) => ({ kind: 'app' as const, name, enabled })),
  ...workflowsWithTemplates()
    .filter(({ templateIds }) => templateIds.has(id))
    .map(({ name, enabled }) => ({ kind: 'workflow' as const, name, enabled })),
];

/** All workflows that name templates, read once. */
const workflowsWithTemplates = () =>
  workflowRepo.listHolding('"templateId"').map(({ name, enabled, jsonContent }) => ({
    name,
    enabled,
    templateIds: idsUnder('templateId', parseJson(jsonContent)),
  }));

function refuseWhileUsed(users: readonly TemplateUser[], state: string, advice: string): void {
  // Returning here is what lets the caller go on. Otherwise a kind without users is left out, and
  // with the state "active " one app and one workflow read "1 active app (Offers) and 1 active
  // workflow (Send)".
  if (users.length === 0) return;
  const labels = (['app', 'workflow'] as const)
    .map((kind) => ({ kind, items: users.filter((user) => user.kind === kind) }))
    .filter(({ items }) => items.length > 0)
    .map(({ kind, items }) => usageLabel(items, `${state}${kind}`));
  throw new Error(`This template is used by ${labels.join(' and ')}. ${advice}`);
}
