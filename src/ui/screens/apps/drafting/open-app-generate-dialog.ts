/*
 * Runs the generate dialog for apps: it supplies the AI calls, the texts, the review view and the
 * storing, while the shared dialog leads through the steps. A bundle is stored only when the user
 * keeps it, and the result reaches the caller through a variable that keep() sets. Whatever was
 * stored in part is removed again after the dialog has closed without an app.
 */
import type { Dialog } from '@angular/cdk/dialog';

import type { GeneratedAppBundle } from '#shared/apps/generated-app';
import type { AppDefinition } from '#shared/records/app';

import { openAiGenerateDialog } from '../../../kit/ai-questions/open-ai-dialogs';
import type { AppStore } from '../../../services/app-store';
import type { WorkflowStore } from '../../../services/workflow-store';
import { draftingWork } from '../../../kit/ai-questions/drafting-work';
import { NewAppStoring } from './new-app-storing';

/**
 * Has the AI make an app with its form and workflow, which the user looks at before it is stored.
 * Resolves with the stored app, or with nothing when the user leaves.
 */
export async function openAppGenerateDialog(
  dialog: Dialog,
  apps: AppStore,
  workflows: WorkflowStore,
): Promise<AppDefinition | undefined> {
  // Loaded only when the dialog is wanted, and side by side, so that the review and its checks do
  // not weigh on the first load of the screen.
  const [{ GeneratedAppComponent }, { blockingIssues }] = await Promise.all([
    import('./generated-app'),
    import('#shared/apps/compatibility'),
  ]);
  // One for the whole dialog, since it remembers the parts already stored. Made anew in keep(), it
  // would store the form again at every retry.
  const storing = new NewAppStoring(apps, workflows);
  // Stays undefined when the user leaves, and also when the storing has failed.
  let stored: AppDefinition | undefined;
  await openAiGenerateDialog<GeneratedAppBundle>(dialog, {
    ...draftingWork({
      // The signal is passed on so that a request can be aborted.
      clarify: (request, signal) => apps.clarifyApp(request, signal),
      generate: (request, signal) => apps.generateApp(request, signal),
    }),
    title: 'Generate App with AI',
    promptSubtitle: 'Describe what you want — the AI builds the form, workflow and app.',
    questionsSubtitle: 'Answer a few details so the app is accurate.',
    questionsIntro: 'A few details will make the result accurate and complete.',
    noun: 'app',
    headline: 'Building form, workflow and app…',
    hints: {
      asking: 'The AI will generate a complete Form, Workflow and App — ready to run immediately.',
      quick: 'AI generates the full Form, Workflow and App directly — no questions asked.',
    },
    placeholder:
      'e.g. Employee onboarding app that collects name, role, department and start date, then sends a welcome email and exports a PDF profile card.',
    mentionKinds: ['workflow'],
    examples: [
      'Employee onboarding form that exports a PDF profile card and sends a welcome email',
      'Invoice generator with client name, items table and totals — exports a print-ready PDF',
      'Generate a QR code from any URL and download it as a PDF card',
      'Customer feedback collector that uses AI to analyse sentiment and routes to Slack',
    ],
    emptyPromptError: 'Describe the app you want to generate.',
    emptyResultError: 'The AI returned an empty result. Please rephrase and try again.',
    review: {
      subtitle: 'Review the generated form + workflow before saving.',
      view: GeneratedAppComponent,
      keepLabel: 'Create App',
      keepingSubtitle: 'Creating your app — almost there…',
      keepingHeadline: 'Saving form, workflow and app…',
      // Only blocking issues stand in the way. Other issues are shown in the review and still let
      // the app be created.
      canKeep: (bundle) => blockingIssues(bundle).length === 0,
      async keep(bundle) {
        // Assigned only once form, workflow and app are all stored. A failure rejects before that,
        // and trying again with the same bundle goes on from the part that failed.
        stored = await storing.store(bundle);
      },
    },
  });
  // Clears up after a failed attempt that was not repeated; when nothing was stored there is
  // nothing to remove. An error here is swallowed, so the caller still gets undefined and not a
  // rejection.
  if (!stored) await storing.discard().catch(() => undefined);
  return stored;
}
