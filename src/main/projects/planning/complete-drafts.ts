/*
 * Picks out the specs that are not ready, asks a model for each in turn and saves an answer only
 * if it passes the check that its draft failed. The texts of all specs are kept in one map, keyed
 * by the spec objects of a single listing. A finished text goes back into that map, so later
 * drafts are written with knowledge of it. A failure costs one draft, not the rest.
 */
import type { Project, ProjectSpec } from '#shared/records/project';

import { recordAudit } from '../../audit/audit';
import { createLogger } from '../../core/logger';
import { createAiGateway } from '../../providers/gateway/ai-gateway';
import { resolveGenerationProviders } from '../../providers/generation-providers';
import { specDocuments } from '../specs/spec-documents';
import { requirementReadinessError } from '../specs/spec-templates';
import type { PlanRequest } from './plan-request';
import { draftMessages } from './plan-messages';
import { readProjectLayout } from './project-layout';
import { finalizeSpecDraft, specDraftPrompt, summarizeSpec } from './spec-draft';

const log = createLogger('projects');

/**
 * Bounds only the list given to the prompt; finalizeSpecDraft gets the whole layout.
 */
const MAX_LISTED_FILES = 150;

/**
 * Has a model write the specs of which little more than a title stands there, around what their
 * authors wrote. Answers the titles of those that it completed. The others stay as they are.
 */
export async function completeDrafts(
  project: Project,
  { providerId, model }: Omit<PlanRequest, 'prompt'>,
): Promise<string[]> {
  const projectId = project.id;
  const specs = await specDocuments.list(projectId);
  const texts = new Map<ProjectSpec, string>();
  // The finished specs are read as well, because their summaries go into the prompts of the
  // drafts.
  for (const spec of specs) texts.set(spec, (await specDocuments.readContent(spec.id)).content);
  // A spec that is done is left alone, even if its text would fail the check.
  const drafts = specs.filter(
    (spec) => spec.status !== 'done' && requirementReadinessError(spec, texts.get(spec) ?? ''),
  );
  // Leaves before the folder layout is read, so a project without drafts asks no model.
  if (drafts.length === 0) return [];

  const completed: string[] = [];
  const layout = await readProjectLayout(project);
  const existingFiles = layout.files.slice(0, MAX_LISTED_FILES);
  for (const spec of drafts) {
    const draft = texts.get(spec) ?? '';
    const siblings = specs
      .filter((sibling) => sibling !== spec)
      .map((sibling) => ({
        title: sibling.title,
        summary: summarizeSpec(texts.get(sibling) ?? ''),
      }));
    const context = { project, spec, draft, siblings, existingFiles };
    try {
      // Resolved inside the try: without a usable agent each draft is logged and kept, and the
      // caller still gets an answer.
      const providers = resolveGenerationProviders(providerId, model, 'project_build');
      const messages = draftMessages(specDraftPrompt(context));
      const answer = await createAiGateway(providers).chat(messages);
      const text = finalizeSpecDraft(answer, context, layout);
      if (!text || requirementReadinessError(spec, text)) {
        log.warn('Draft specification completion was unusable', { projectId, specId: spec.id });
        continue;
      }
      // Its author may have gone on writing meanwhile.
      if (await specDocuments.writeAutomaticRepair(spec.id, text, { replaces: draft })) {
        // Reached only if the write took place. When the author's text won, the map keeps the
        // earlier draft for the siblings.
        texts.set(spec, text);
        completed.push(spec.title);
      }
    } catch (error) {
      log.warn('Draft specification could not be completed', {
        projectId,
        specId: spec.id,
        error,
      });
    }
  }
  if (completed.length > 0) {
    recordAudit({
      action: 'Project Draft Specs Completed With AI',
      newValue: { projectId, specs: completed },
    });
  }
  return completed;
}
