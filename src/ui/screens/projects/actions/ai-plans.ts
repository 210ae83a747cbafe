/*
 * Sets up the two AI dialogs for projects: one plans a new project, the other rewrites the specs
 * of an existing one. Both hand their texts and a set of callbacks to a shared dialog, which asks
 * the user and decides when to call them. The callbacks lead to the project store, so the dialog
 * needs to know nothing about projects. Dialog and store are passed in by the caller, which lets
 * these be plain functions that inject nothing.
 */
import type { Dialog } from '@angular/cdk/dialog';

import type { Project } from '#shared/records/project';

import { providerReadyForCoding } from '../../../kit/agent/agent-providers';
import {
  openAiGenerateDialog,
  openAiUpdateDialog,
} from '../../../kit/ai-questions/open-ai-dialogs';
import type { ProjectStore } from '../../../services/project-store';

/** Has the AI plan a project. Resolves with it once its folder and specs are there. */
export const openProjectPlanDialog = (
  dialog: Dialog,
  projects: ProjectStore,
): Promise<Project | undefined> =>
  openAiGenerateDialog<Project>(dialog, {
    purpose: 'project_build',
    title: 'Plan a project with AI',
    promptSubtitle:
      'Describe what to build — the AI writes the specs, then the project opens in the IDE.',
    questionsSubtitle: 'Answer a few details so the plan fits your needs.',
    questionsIntro: 'The AI needs these details to plan your project correctly.',
    noun: 'project',
    placeholder:
      'e.g. A task-management web app with user accounts, projects, and a REST API in TypeScript.',
    examples: [
      'A CLI tool that converts CSV files to formatted PDF reports',
      'A REST API for a bookstore with auth, catalog, and orders',
      'A React dashboard that visualises sales data from a JSON feed',
    ],
    emptyPromptError: 'Describe the project you want to generate.',
    emptyResultError: 'The AI returned an empty result. Please try again or rephrase.',
    skipClarifyKey: 'qx.gen.project.skipClarify',
    // The clarifying questions are a request of their own, made apart from the generation. The
    // signal is passed on so that the dialog can abort it.
    clarify: (request, signal) => projects.generateClarify(request, signal),
    // What this resolves with is typed as the project, and it becomes the result of the dialog.
    generate: (request, signal) => projects.generate(request, signal),
    // The result of the subscription is handed back to the dialog, so the braces of a block body
    // would lose it.
    onProgress: (listener) => projects.onGenerationProgress(listener),
    // Cancels by the id of the operation, a second way beside the signal that the request itself
    // was given.
    cancel: (operationId) => projects.cancelGenerate(operationId),
    location: {
      label: 'Create in',
      hint: 'A new folder named after the project is created here, with a specs folder inside.',
      // A function rather than a value, so the default folder is looked up when the dialog asks
      // for it and not while these options are put together.
      initial: () => projects.defaultRoot(),
      // Passes the present choice on, so the folder picker knows where the user is.
      browse: (current) => projects.selectFolder(current),
    },
    providerPreference: providerReadyForCoding,
    preferenceNotice: {
      headline: 'No agent has passed Orvane’s coding checks yet.',
      detail:
        'Your project plan will still be written — any working agent can do that. Building it needs a coding-capable agent, so verify one before you build.',
    },
  });

/** Has the AI rewrite the specs. Resolves with the changed project. */
export const openSpecsUpdateDialog = (
  dialog: Dialog,
  projects: ProjectStore,
  id: string,
): Promise<Project | undefined> =>
  openAiUpdateDialog<Project>(dialog, {
    purpose: 'project_build',
    title: 'Update specs with AI',
    subtitle:
      'Describe the change. The AI rewrites the specs in the specs folder; built specs are never deleted.',
    placeholder:
      'e.g. Add authentication, split reporting into API and dashboard specs, and strengthen testing requirements.',
    examples: [
      'Make the specs production-ready with tests, security, and deployment notes',
      'Add a clean admin dashboard and role-based permissions',
      'Split large specs into smaller buildable milestones',
    ],
    // The dialog collects just the request, so the project's id is added here. This is also why
    // the function takes an id while the planning dialog, which has no project yet, does not.
    run: (request, signal) => projects.refineSpecs({ id, ...request }, signal),
  });
