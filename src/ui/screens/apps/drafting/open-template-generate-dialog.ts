/*
 * Opens the shared AI dialog with the wording for templates, and connects it to the app store for
 * the clarifying questions and for the template itself. draftingWork joins the two calls into the
 * work that the dialog runs. The result is cut down to what a new template needs and goes back
 * through the promise.
 */
import type { Dialog } from '@angular/cdk/dialog';

import type { InputOf } from '#shared/commands/commands';

import { openAiGenerateDialog } from '../../../kit/ai-questions/open-ai-dialogs';
import type { AppStore } from '../../../services/app-store';
import { draftingWork } from '../../../kit/ai-questions/drafting-work';

/**
 * The input of the update command without its `id`, since what the model has written belongs to no
 * stored record yet.
 */
type NewTemplate = Omit<InputOf<'apps:templates:update'>, 'id'>;

/** Has the AI write a template. Resolves with it, not stored yet, or with nothing when the user leaves. */
export function openTemplateGenerateDialog(
  dialog: Dialog,
  apps: AppStore,
): Promise<NewTemplate | undefined> {
  return openAiGenerateDialog<NewTemplate>(dialog, {
    ...draftingWork<NewTemplate>({
      clarify: (request, signal) => apps.clarifyTemplate(request, signal),
      async generate(request, signal) {
        // Picks the three parts by name, so that nothing else in the answer travels on into the
        // new template.
        const { name, description, template } = await apps.generateTemplate(request, signal);
        return { name, description, template };
      },
    }),
    title: 'Generate template with AI',
    promptSubtitle: 'Describe what you want — the AI builds templates with variables.',
    questionsSubtitle: 'Answer a few details so the template is accurate.',
    questionsIntro: 'The AI needs these details to build your template correctly.',
    noun: 'template',
    hints: {
      asking:
        'The AI may ask a couple of questions first, then the template is generated and populated in the editor.',
    },
    placeholder:
      'e.g. A markdown pull request notice that outputs the PR title, author name, a table of changed files and review status.',
    examples: [
      'Monthly PDF invoice report template with customer detail variables',
      'Developer pull-request Markdown message summary',
      'Slack warning notice HTML layout',
    ],
    emptyPromptError: 'Describe the template you want to generate.',
    emptyResultError: 'The AI returned an empty template config. Please try again or rephrase.',
  });
}
