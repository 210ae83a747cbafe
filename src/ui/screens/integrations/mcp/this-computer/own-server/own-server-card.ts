/*
 * Shows the application's own MCP server as a card and turns the user's clicks into changes of it.
 * The card provides its own OwnServer, whose status signal feeds the snippet, the masking and the
 * port check. Each checkbox handler waits for the change and then reads that status again, so the
 * box ends on what the server reports.
 */
import { Component, computed, inject, output, signal } from '@angular/core';
import { RouterLink } from '@angular/router';

import type { McpExposedItem } from '#shared/records/own-mcp-server';
import { counted } from '#shared/text/counted';

import { IconComponent } from '../../../../../kit/icon/icon';
import { CopyButtonComponent } from '../../../../../kit/small/copy-button';
import { TabDirective, TabsDirective } from '../../../../../kit/tabs/tabs';
import { AI_CLIENTS, type AiClientId, clientConfiguration } from './client-configurations';
import { OwnServer } from './own-server';

/** Offers workflows, apps and knowledge to other AI tools on this computer. */
@Component({
  selector: 'qx-orvane-mcp-server-card',
  imports: [CopyButtonComponent, IconComponent, RouterLink, TabDirective, TabsDirective],
  providers: [OwnServer],
  templateUrl: './own-server-card.html',
  styleUrl: './own-server-card.css',
})
export class OwnServerCardComponent {
  /** The user follows a link to another page. */
  readonly left = output();

  protected readonly counted = counted;
  protected readonly server = inject(OwnServer);
  protected readonly clients = AI_CLIENTS;

  protected readonly client = signal<AiClientId>('claude-code');
  protected readonly showsToken = signal(false);
  /** A port that was typed and not saved yet. */
  protected readonly portDraft = signal<number | null>(null);

  /**
   * Holds the real token even while the display hides it.
   */
  protected readonly snippet = computed(() =>
    clientConfiguration(this.client(), this.server.status()),
  );
  /**
   * The mask always has 11 dots, so it does not give away how long the token is. Before a status
   * with a token has arrived there is nothing to mask, and the placeholder shows as it is.
   */
  protected readonly shownSnippet = computed(() => {
    const token = this.server.status()?.token;
    return token && !this.showsToken()
      ? this.snippet().replaceAll(token, '•'.repeat(11))
      : this.snippet();
  });
  /**
   * Null means that nothing was typed. With port 42110 in the status, a draft of 42110 is not new,
   * but 42111 is.
   */
  protected readonly hasNewPort = computed(() => {
    const port = this.portDraft();
    return port !== null && port !== this.server.status()?.port;
  });

  constructor() {
    void this.server.load();
  }

  // After a change that failed, the boxes show again what is.

  protected async setEnabled(box: HTMLInputElement): Promise<void> {
    await this.server.configure({ enabled: box.checked });
    // The browser has already flipped the box by itself, so it is set back by hand. Reading the
    // status before the wait would give the old value.
    box.checked = this.server.status()?.enabled ?? false;
  }

  protected async offer(tool: McpExposedItem, box: HTMLInputElement): Promise<void> {
    await this.server.toggleItem(tool, box.checked);
    box.checked = this.server.isExposed(tool);
  }

  protected async offerKnowledge(box: HTMLInputElement): Promise<void> {
    await this.server.configure({ exposeKnowledge: box.checked });
    box.checked = this.server.status()?.exposeKnowledge ?? false;
  }

  protected async savePort(): Promise<void> {
    const port = this.portDraft();
    if (port === null) return;
    await this.server.configure({ port });
    // Null makes hasNewPort false again, whichever port the status now holds.
    this.portDraft.set(null);
  }
}
