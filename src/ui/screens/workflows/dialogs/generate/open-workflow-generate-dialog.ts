/*
 * Opens the shared AI dialog with the words and calls that make it one for workflows. The dialog
 * gets functions that lead to the workflow store: it can ask for clarifying questions, have the
 * definition written and listen for progress on the draft. Nothing is saved here; the caller gets
 * the definition and decides.
 */
import type { Dialog } from '@angular/cdk/dialog';

import type { WorkflowDefinition } from '#shared/workflow/definition';

import { openAiGenerateDialog } from '../../../../kit/ai-questions/open-ai-dialogs';
import type { WorkflowStore } from '../../../../services/workflow-store';

/**
 * Has the AI write a workflow from the user's description. Resolves with the valid definition, which
 * is not stored, or with nothing when the user leaves.
 */
export function openWorkflowGenerateDialog(
  dialog: Dialog,
  workflows: WorkflowStore,
): Promise<WorkflowDefinition | undefined> {
  return openAiGenerateDialog<WorkflowDefinition>(dialog, {
    purpose: 'automation',
    title: 'Generate workflow with AI',
    promptSubtitle: 'Describe what you want — the AI builds it from Orvane steps.',
    questionsSubtitle: 'Answer a few details so the steps are accurate.',
    questionsIntro: 'The AI needs these details to build your workflow correctly.',
    noun: 'workflow',
    placeholder:
      "e.g. Call our orders API; if the status is 'open', notify Slack, otherwise send an email to the requester.",
    mentionKinds: ['connector'],
    examples: [
      'Clone a repo, plan, generate and execute tasks, then verify the build',
      'Call an API; if status is 200 notify Slack, otherwise email the team',
      'Analyse the requirement, create a plan, then run a security scan',
    ],
    emptyPromptError: 'Describe the workflow you want to generate.',
    emptyResultError: 'The AI returned an empty result. Please try again or rephrase.',
    skipClarifyKey: 'qx.gen.skipClarify',
    // An arrow function keeps the store as the receiver of the call; a bare method reference would
    // lose it.
    clarify: (request, signal) => workflows.clarify(request, signal),
    // The signal must be handed on, since cancel below does nothing and counts on it to end the
    // request.
    generate: (request, signal) => workflows.generate(request, signal),
    onProgress: (listener) => workflows.onDraftProgress(listener),
    // The signal has ended it.
    cancel: () => Promise.resolve(),
  });
}
