/*
 * Sends a project's specs and skills to a model with a written request and turns the answer into a
 * plan that replaces them. Control runs one way: check the project, read its files, ask the model,
 * parse the answer, settle what it left out, check again, and only then write. The files read at
 * the start are the baseline for the later steps, which compare against them to find omissions,
 * echoes and edits made during the wait. Refusals are thrown before the first write, so a refused
 * update leaves the project as it was.
 */
import type { Project, ProjectSpec } from '#shared/records/project';
import { counted } from '#shared/text/counted';
import { extractJson } from '#shared/text/extract-json';
import { textOf } from '#shared/workflow/drafting/loose-values';

import { desktop } from '../../../desktop/desktop';
import { recordAudit } from '../../audit/audit';
import { dialogParent } from '../../core/dialog-parent';
import { projectRepo } from '../../database/repos/project-repo';
import { createAiGateway } from '../../providers/gateway/ai-gateway';
import { resolveGenerationProviders } from '../../providers/generation-providers';
import { skillRegistry } from '../../skills/skill-registry';
import { isRunning } from '../build-registry';
import { changeProject } from '../specs/change-project';
import { refuseMissingSpecs } from '../specs/project-folder';
import { reconcileProjectStatus } from '../specs/reconcile-status';
import { specDocuments } from '../specs/spec-documents';
import {
  type GeneratedFile,
  normalizeGeneratedProject,
  normFiles,
  normRules,
  unwrapPlan,
} from '../texts/generated-plan';
import type { ProjectLayout } from '../texts/implementation-files';
import { uniqueSpecTitle } from '../texts/spec-files';
import { generatedSkillName, writeGeneratedSkills } from './generated-skills';
import { PROJECT_PLAN_JSON_SCHEMA, refineMessages } from './plan-messages';
import type { PlanRequest } from './plan-request';
import { readProjectLayout } from './project-layout';
import {
  applyGeneratedProjectFiles,
  byIdentity,
  EditedMeanwhileError,
  generatedFileIdentity,
  isBuilt,
  isSameText,
  type KnownFile,
  leftOutOf,
  preserveOmittedGeneratedFiles,
} from './refined-files';

/** Of a plan with more specs, a model may return only those that it changes. */
const MAX_WHOLE_PLAN = 30;

export const specRefinement = {
  /** Has a model change the specs of a project. What was built stays, and what people write meanwhile. */
  async refineSpecs({
    id,
    prompt: written,
    providerId,
    model,
  }: PlanRequest & { readonly id: string }): Promise<Project> {
    const project = editable(id);
    const prompt = written.trim();
    if (!prompt) throw new Error('Describe how you want to update this project specs.');
    // An empty request has already been refused here, so it costs no file reads and no model call.
    const providers = resolveGenerationProviders(providerId, model, 'project_build');
    const current = await readFiles(project);
    const answer = await createAiGateway(providers).chat(
      refineMessages(
        {
          name: project.name,
          description: project.description ?? '',
          rules: project.aiRules,
          specs: current.specs.map(({ record: { fileName, status }, title, content }) => ({
            title,
            fileName,
            status,
            content,
          })),
          skills: current.skills.map(({ title, fileName, content }) => ({
            title,
            fileName,
            content,
          })),
        },
        prompt,
      ),
      [],
      undefined,
      true,
      PROJECT_PLAN_JSON_SCHEMA,
    );

    // Reassigned below if the user chooses to keep what the plan leaves out.
    let plan = readPlan(answer, prompt, current, await readProjectLayout(project));
    if (plan.specs.length === 0) {
      throw new Error('The AI did not return any spec files. Try a more specific update request.');
    }
    const documents = current.skillDocuments;
    // Skills are compared with the skill documents only. Skills that live in the project's folder
    // do not count as left out, so their absence alone raises no question.
    const leftOut = [...leftOutOf(plan.specs, current.specs), ...leftOutOf(plan.skills, documents)];
    // Built specs are refused before the question is asked, so the dialog can only offer unbuilt
    // ones for removal.
    refuseLoss(leftOut.filter(isBuilt).map(({ title }) => title));
    if (leftOut.length > 0 && (await wantsToKeep(leftOut.map(({ title }) => title)))) {
      // One answer covers both lists: keeping fills in specs and skills alike.
      plan = {
        ...plan,
        specs: preserveOmittedGeneratedFiles(current.specs, plan.specs),
        skills: preserveOmittedGeneratedFiles(current.skills, plan.skills),
      };
    }
    // The model call and the dialog both take time, and a build may have started meanwhile. Only
    // the checks matter here, so the returned project is dropped.
    editable(id);
    await refuseEdited([...current.specs, ...documents]);

    await applyGeneratedProjectFiles(id, 'spec', current.specs, plan.specs);
    if (documents.length > 0) {
      await applyGeneratedProjectFiles(id, 'skill', documents, plan.skills);
    } else {
      // Without skill documents, the skills go to the project's folder, and refuseEdited has not
      // looked at those. changedSkills therefore drops the ones that were touched meanwhile, while
      // the rest of the update goes ahead.
      await writeGeneratedSkills(
        project.workspaceRoot,
        changedSkills(project, current.skills, plan.skills),
      );
    }
    const refined = changeProject(id, () => {
      const { name, description, rules } = plan;
      // Spreading an empty string or false adds no key, so a name, description or rule list that
      // came back empty leaves the stored value alone.
      projectRepo.update(id, {
        ...(name && { name }),
        ...(description && { description }),
        ...(rules.length > 0 && { aiRules: rules }),
      });
      reconcileProjectStatus(id);
      return projectRepo.get(id);
    });
    if (!refined) throw new Error(`Project ${id} not found`);
    // Counted after completion, so specs and skills that were kept are included, not just those
    // the model returned.
    const counts = { specs: plan.specs.length, skills: plan.skills.length };
    recordAudit({ action: 'Project Specs Refined With AI', newValue: { id, ...counts } });
    return refined;
  },
};

/**
 * Either sign of a build is enough to refuse: the stored status or the registry of running builds.
 * It is called before the model is asked and again before writing.
 */
function editable(id: string): Project {
  const project = projectRepo.get(id);
  if (!project) throw new Error(`Project ${id} not found`);
  if (project.status === 'running' || isRunning(id)) {
    throw new Error('Stop the project build before updating specs with AI.');
  }
  refuseMissingSpecs(project);
  return project;
}

/**
 * The state before the model was asked. The contents must stay as they were read, because
 * refuseEdited and changedSkills detect edits by comparing with them.
 */
interface CurrentFiles {
  readonly specs: readonly KnownFile[];
  /** Skills of older projects, which are documents like the specs. */
  readonly skillDocuments: readonly KnownFile[];
  /** The same, or else the skills in the project's folder. */
  readonly skills: readonly (GeneratedFile & { readonly fileName: string })[];
}

async function readFiles({ id, workspaceRoot }: Project): Promise<CurrentFiles> {
  // Reads one document after another, since each title has to differ from those already in the
  // list.
  const read = async (kind: ProjectSpec['kind']) => {
    const files: KnownFile[] = [];
    for (const record of await specDocuments.list(id, kind)) {
      const { content } = await specDocuments.readContent(record.id);
      // Two headings may be alike, and the model's answer has to tell them apart.
      const title = uniqueSpecTitle(
        record.title,
        files.map((file) => file.title),
      );
      files.push({ title, content, record });
    }
    return files;
  };
  const specs = await read('spec');
  const skillDocuments = await read('skill');
  const skills =
    skillDocuments.length > 0
      ? skillDocuments.map(({ record, ...file }) => ({ ...file, fileName: record.fileName }))
      : skillRegistry.ofProject(workspaceRoot).map(({ name, body }) => ({
          title: name,
          fileName: `.orvane/skills/${name}/SKILL.md`,
          content: body,
        }));
  return { specs, skillDocuments, skills };
}

/** The plan in a model's answer. What it does not name is empty: nothing is made up in its place. */
function readPlan(
  answer: string,
  prompt: string,
  current: CurrentFiles,
  { files, javaPackage }: ProjectLayout,
) {
  const raw = unwrapPlan(extractJson(answer));
  const { name, description, rules, specs, skills } = normalizeGeneratedProject(raw, prompt, {
    files,
    javaPackage,
  });
  // Exactly 30 specs still count as a whole plan; from 31 on, omissions are filled in from the
  // known files before refineSpecs looks for what is left out. The number of specs decides this
  // for the skills too.
  const isLarge = current.specs.length > MAX_WHOLE_PLAN;
  const complete = (known: readonly GeneratedFile[], files: readonly GeneratedFile[]) =>
    isLarge ? preserveOmittedGeneratedFiles(known, files) : files;
  // The raw answer decides whether a name or rules were given at all, and the normalized plan
  // supplies their values.
  return {
    name: textOf(raw['name']).trim() && name,
    description,
    rules: normRules(raw['rules'] ?? raw['aiRules']).length > 0 ? rules : [],
    specs: complete(
      current.specs,
      withoutEcho(current.specs, normFiles(raw['specs'], 'Spec'), specs),
    ),
    skills: complete(
      current.skills,
      withoutEcho(current.skills, normFiles(raw['skills'], 'Skill'), skills),
    ),
  };
}

/** Texts that a model returns as it got them stay as they are, and are not completed either. */
function withoutEcho(
  current: readonly GeneratedFile[],
  returned: readonly GeneratedFile[],
  completed: readonly GeneratedFile[],
): GeneratedFile[] {
  // The returned and completed lists are matched by position, so both must hold the same entries
  // in the same order. The comparison uses the returned text, because completion may have altered
  // an echo until it no longer looks like one.
  const known = byIdentity(current);
  return completed.map((file, place) => {
    const before = known.get(generatedFileIdentity(file.title));
    const isEcho = before && isSameText(returned[place]?.content ?? '', before.content);
    return isEcho ? { title: file.title, content: before.content } : file;
  });
}

function refuseLoss(titles: readonly string[]): void {
  if (titles.length === 0) return;
  throw new Error(
    `This update would delete ${counted(titles.length, 'already-built specification')}: ${titles.join(', ')}. Nothing was changed. Delete them yourself first if that is what you want, or ask for an update that keeps them.`,
  );
}

const enumeration = new Intl.ListFormat('en-GB');

/** A model may have left out what it did not change, or what it was told to remove. */
async function wantsToKeep(titles: readonly string[]): Promise<boolean> {
  // Keeping is both the default and the cancel button, so dismissing the dialog removes nothing.
  const { button } = await desktop().dialogs.message(
    {
      kind: 'question',
      title: 'Keep these specs?',
      message: `The new plan leaves out ${enumeration.format(titles)}`,
      detail: 'Nothing was changed yet. What you remove goes to the trash.',
      buttons: ['Keep them', 'Remove them'],
      defaultButton: 0,
      cancelButton: 0,
    },
    dialogParent(),
  );
  return button === 0;
}

/** Before anything is written: half an update helps nobody. */
async function refuseEdited(files: readonly KnownFile[]): Promise<void> {
  // Titles are collected first so that the error names each edited file at once. The comparison is
  // exact: even a changed space counts as an edit.
  const edited: string[] = [];
  for (const { record, title, content } of files) {
    const now = await specDocuments.readContent(record.id);
    if (now.content !== content) edited.push(title);
  }
  if (edited.length > 0) throw new EditedMeanwhileError(edited);
}

/** Without those that somebody has edited meanwhile. */
function changedSkills(
  { workspaceRoot }: Project,
  current: readonly GeneratedFile[],
  planned: readonly GeneratedFile[],
): GeneratedFile[] {
  const now = new Map(skillRegistry.ofProject(workspaceRoot).map(({ name, body }) => [name, body]));
  const before = new Map(current.map(({ title, content }) => [title, content]));
  return planned.filter(({ title, content }) => {
    const name = generatedSkillName(workspaceRoot, title);
    const known = before.get(name);
    // The first half requires that the folder still holds what was read. A skill new to both maps
    // gives undefined on both sides and is written; one edited, deleted or created meanwhile
    // differs and is skipped. The second half drops skills whose text the plan does not change.
    return now.get(name) === known && (known === undefined || !isSameText(content, known));
  });
}
