/*
 * Turns the parameters of a link into the context of the open chat. `apply` starts a new chat
 * first if asked to, then takes the document and after it the app. Each is looked up and checked,
 * and ends either in a context that is set or in an error message.
 */
import { Service, inject } from '@angular/core';
import type { ParamMap } from '@angular/router';

import { KnowledgeStore } from '../../../services/knowledge-store';
import { ToastService } from '../../../services/toast';
import { OpenChat } from '../chats/open-chat';
import { AppDock } from '../runs/app-dock';
import { isIndexed } from './knowledge-collections';

/** What other pages send here: a document to ask about, or an app to run. */
@Service()
export class LinkTarget {
  private readonly chat = inject(OpenChat);
  private readonly knowledge = inject(KnowledgeStore);
  private readonly apps = inject(AppDock);
  private readonly toasts = inject(ToastService);

  async apply(link: ParamMap): Promise<void> {
    const documentId = link.get('knowledge');
    const appId = link.get('app');
    if (!documentId && !appId) return;
    // Awaited before anything else, so that the context is set on the new chat. A link with
    // neither document nor app has already returned and starts none.
    if (link.get('newChat') === '1') await this.chat.startNew();
    if (documentId) await this.askAbout(documentId);
    if (appId) await this.offerApp(appId);
  }

  private async askAbout(id: string): Promise<void> {
    // A function, because the list is searched again after loading.
    const known = () => this.knowledge.documents().find((each) => each.id === id);
    // A document that is already listed needs no loading.
    if (!known()) await this.knowledge.load().catch(() => undefined);
    const document = known();
    if (!document) {
      this.toasts.error('Knowledge Unavailable', 'That knowledge item no longer exists.');
    } else if (!isIndexed(document)) {
      // Made readable for the message: `a_b_c` becomes `a b c`.
      const status = document.index.status.replaceAll('_', ' ');
      const what = `“${document.title}” is not ready for retrieval (${status}).`;
      this.toasts.error('Not Indexed', `${what} Index it on the Knowledge page first.`);
    } else {
      this.chat.setContext({ categoryId: 'rag', itemId: id });
    }
  }

  private async offerApp(id: string): Promise<void> {
    const app = await this.apps.find(id);
    if (!app) {
      this.toasts.error('App Unavailable', 'That app no longer exists.');
    } else if (!app.enabled) {
      const what = `“${app.name}” is disabled. Enable it on the Apps page before running it.`;
      this.toasts.error('App Inactive', what);
    } else {
      this.chat.setContext({ categoryId: 'app', itemId: id });
    }
  }
}
