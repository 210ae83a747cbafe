/*
 * Opens the shared AI dialog with the wording for forms and two calls into the app store: one asks
 * the clarifying questions, the other writes the form. draftingWork turns this pair into the work
 * that the dialog runs. The form only comes back through the promise, so the caller has to put it
 * into a draft and save it.
 */
import type { Dialog } from '@angular/cdk/dialog';

import type { AppFormDefinition } from '#shared/records/app';

import { openAiGenerateDialog } from '../../../kit/ai-questions/open-ai-dialogs';
import type { AppStore } from '../../../services/app-store';
import { draftingWork } from '../../../kit/ai-questions/drafting-work';

/**
 * Has the AI write a form from the user's description. Resolves with it, or with nothing when the user
 * leaves. Nothing is stored.
 */
export function openFormGenerateDialog(
  dialog: Dialog,
  apps: AppStore,
): Promise<AppFormDefinition | undefined> {
  return openAiGenerateDialog<AppFormDefinition>(dialog, {
    ...draftingWork({
      // Both arrows call the method on `apps`, which a bare method reference would lose as its
      // `this`. They also hand on the signal, so that the store can tie the request to it.
      clarify: (request, signal) => apps.clarifyForm(request, signal),
      generate: (request, signal) => apps.generateForm(request, signal),
    }),
    title: 'Generate form with AI',
    promptSubtitle: 'Describe what you want — the AI builds form fields and layouts.',
    questionsSubtitle: 'Answer a few details so the fields are accurate.',
    questionsIntro: 'The AI needs these details to build your form correctly.',
    noun: 'form',
    headline: 'Generating your form fields…',
    hints: {
      asking:
        'The AI may ask a couple of questions first, then the form layout is generated and opened in the editor.',
    },
    placeholder:
      'e.g. Server configuration form with IP address, RAM size select, CPU cores, environment dropdown, and billing contact email.',
    examples: [
      'Deployment environment setup (IP, RAM, OS type select, domain)',
      'Employee onboarding profile form with name, role, department and permissions check',
      'API client registration form with endpoint URL, auth token type and request limits',
    ],
    emptyPromptError: 'Describe the form you want to generate.',
    emptyResultError: 'The AI returned an empty form config. Please try again or rephrase.',
  });
}
