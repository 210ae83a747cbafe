import { Service, inject } from '@angular/core';

import type { FormValues } from '#shared/forms/form-values';
import type { AppDefinition } from '#shared/records/app';
import type { Task } from '#shared/records/task';

import { AppStore } from '../../../services/app-store';
import { failureText } from '../../../services/failure-text';
import { ToastService } from '../../../services/toast';
import { OpenChat } from '../chats/open-chat';
import { ChatContext } from '../context/chat-context';
import type { AppRunStartedEvent } from '../parts/app-card/assistant-app-card';
import { MessageSender } from '../turns/message-sender';

/** What was submitted to an app. */
export interface AppRunSubmission {
  readonly appId: string;
  readonly appName: string;
  readonly values: Readonly<FormValues>;
}

/** The app whose form stands in the chat. */
@Service()
export class AppDock {
  private readonly apps = inject(AppStore);
  private readonly chat = inject(OpenChat);
  private readonly context = inject(ChatContext);
  private readonly sender = inject(MessageSender);
  private readonly toasts = inject(ToastService);
  private lastPrefill = 0;

  /** The run that a form has begun belongs to the chat. */
  async noteRun({ task, summary }: AppRunStartedEvent): Promise<void> {
    const app = this.context.app();
    this.context.appHasRun.set(true);
    this.context.appPrefill.set(null);
    if (app) this.context.appCollapsed.set(!staysOpen(app));
    try {
      const chatId = await this.chat.ensureStored();
      await this.sender.recordRun(chatId, summary, task, app?.name);
    } catch (error) {
      const reason = failureText(error, 'You find it among the tasks.');
      this.toasts.warning('The Run Is Not in This Chat', reason);
    }
  }

  /** Offers the form with what an earlier run was given. */
  async runAgain({ appId, appName, values }: AppRunSubmission): Promise<void> {
    const app = await this.find(appId);
    if (!app) {
      const name = appName ? `“${appName}”` : 'That app';
      const what = `${name} no longer exists, so this run cannot be repeated.`;
      this.toasts.error('App Unavailable', what);
      return;
    }
    this.chat.setContext({ categoryId: 'app', itemId: appId });
    this.context.appPrefill.set({ token: ++this.lastPrefill, values });
    this.context.appCollapsed.set(false);
    if (app.enabled) return;
    const what = `“${app.name}” is disabled. Enable it on the Apps page before running it again.`;
    this.toasts.warning('App Inactive', what);
  }

  /** Another window may have made it a moment ago. */
  async find(id: string): Promise<AppDefinition | undefined> {
    const known = () => this.apps.apps().find((app) => app.id === id);
    if (!known()) await this.apps.load().catch(() => undefined);
    return known();
  }
}

/** Nothing for a run that no form has begun. */
export function submissionOf(task: Task | null | undefined): AppRunSubmission | undefined {
  const { appId, appName, values } = task?.input ?? {};
  if (typeof appId !== 'string' || typeof values !== 'object' || values === null) return undefined;
  return { appId, appName: typeof appName === 'string' ? appName : '', values: { ...values } };
}

/** Where the result has a place beside the form, it would be out of sight otherwise. */
function staysOpen({ formLayout }: AppDefinition): boolean {
  const isBeside = formLayout?.mode === 'split' || formLayout?.mode === 'workbench';
  return formLayout?.resultPanel?.keepOpenOnRun ?? isBeside;
}
