/*
 * Sends the open template together with a request to the store, and puts the answer into the open
 * draft. The request comes either from `prompt` on the page or from a dialog. Both ways note
 * `editing.visit` before they wait, and `take` compares it afterwards, so an answer for a template
 * that was left in the meantime is dropped. Drafts are turned into a full record on the way out
 * and back into a draft on the way in.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, type OnDestroy, inject, signal } from '@angular/core';

import type { AppTemplateDefinition } from '#shared/records/app';

import { openAiUpdateDialog } from '../../../../kit/ai-questions/open-ai-dialogs';
import { AiAvailabilityService } from '../../../../services/ai-availability';
import { AppStore } from '../../../../services/app-store';
import { failureText } from '../../../../services/failure-text';
import { ToastService } from '../../../../services/toast';
import { OpenTemplate } from './open-template';
import { draftOf } from './template-draft';

const UPDATE = {
  title: 'Update template with AI',
  subtitle:
    'Refine structure, tone, formatting, and bindings while keeping the current template usable.',
  placeholder:
    'e.g. Turn this into a polished executive summary with sections for risks, recommendations, and next steps.',
  examples: [
    'Make this template more professional and easier to scan',
    'Add a summary table using the existing bindings',
    'Convert the content into a polished HTML report layout',
  ],
};

/** Has an agent write or change the open template. What it answers is one edit, not stored yet. */
@Injectable()
export class TemplateAi implements OnDestroy {
  private readonly open = inject(OpenTemplate);
  private readonly store = inject(AppStore);
  private readonly availability = inject(AiAvailabilityService);
  private readonly dialog = inject(Dialog);
  private readonly toasts = inject(ToastService);
  /**
   * Aborted once, when the service goes. Only `generate` uses its signal, as the dialog hands
   * `run` one of its own.
   */
  private readonly left = new AbortController();

  /**
   * Kept after a failure so that the user can try again, and emptied only once an answer was
   * taken.
   */
  readonly prompt = signal('');
  readonly generating = signal(false);

  ngOnDestroy(): void {
    this.left.abort();
  }

  /** Follows the description in the page itself. */
  async generate(): Promise<void> {
    const prompt = this.prompt().trim();
    // These checks are needed here too, because keyboard shortcuts call this method without going
    // through a button.
    if (!prompt || this.generating() || this.open.locked()) return;
    if (!(await this.availability.ensureConfigured())) return;
    // Read before the request goes out. Read after it, the number would always match and a late
    // answer could overwrite another template.
    const { visit } = this.open.editing;
    this.generating.set(true);
    try {
      const answer = await this.store.refineTemplate(
        { current: this.current(), prompt: `Create/refine a document template: ${prompt}` },
        this.left.signal,
      );
      // When the answer is dropped, there is no message, and the prompt and the mode stay as they
      // are.
      if (!this.take(answer, visit)) return;
      this.toasts.success(
        'AI Generated Template',
        'Updated template structure based on your description.',
      );
      this.prompt.set('');
      this.open.mode.set('visual');
    } catch (error) {
      // A failure that belongs to a template no longer open is not reported.
      if (visit !== this.open.editing.visit) return;
      this.toasts.error('AI Generation Failed', failureText(error, 'Try again.'));
    } finally {
      // Runs after the early returns above as well, so the page never stays locked in the
      // generating state.
      this.generating.set(false);
    }
  }

  async updateWithAi(): Promise<void> {
    if (this.open.locked() || !(await this.availability.ensureConfigured())) return;
    const { visit } = this.open.editing;
    // Taken once, before the dialog opens, so each `run` of this dialog starts from the same
    // template.
    const current = this.current();
    try {
      const answer = await openAiUpdateDialog(this.dialog, {
        ...UPDATE,
        run: (request, signal) => this.store.refineTemplate({ current, ...request }, signal),
      });
      // Only the AI page gives way to the visual one. Somebody who opened the dialog from another
      // mode stays there.
      if (answer && this.take(answer, visit) && this.open.mode() === 'ai') {
        this.open.mode.set('visual');
      }
    } catch (error) {
      this.toasts.error(failureText(error, 'This could not be opened.'));
    }
  }

  /** The template as it stands on the screen. */
  private current(): Partial<AppTemplateDefinition> {
    const draft = this.open.draft();
    const id = this.open.id();
    // A template without a stored record has neither time, and both become the present one below.
    const { createdAt, updatedAt } = this.open.recordOf(id) ?? {};
    const now = new Date().toISOString();
    // `||` also replaces an empty id and a name of nothing but spaces, while a description may
    // stay empty. The made-up id serves the request only: `take` does not copy an id into the
    // draft.
    return {
      id: id || `draft-template-${Date.now().toString(36)}`,
      name: draft?.name.trim() || 'Untitled Template',
      description: draft?.description.trim() ?? '',
      enabled: draft?.enabled ?? true,
      template: draft?.template ?? { format: 'markdown', content: '' },
      createdAt: createdAt ?? now,
      updatedAt: updatedAt ?? now,
    };
  }

  /**
   * Puts what was written in the place of what is open, unless that is another template by now. How
   * pickers offer it stays, and a new template has no id until it is stored.
   */
  private take(answer: AppTemplateDefinition, visit: number): boolean {
    const { editing } = this.open;
    const draft = editing.value();
    if (!draft || visit !== editing.visit) return false;
    const { presentation, updatedAt } = draft;
    // The order counts: the two fields after the spread win over those of the answer. `updatedAt`
    // therefore remains the one the draft came with, which is empty for a new template.
    editing.replace({ ...draftOf(answer), presentation, updatedAt });
    return true;
  }
}
