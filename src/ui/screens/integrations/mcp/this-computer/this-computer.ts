/*
 * Builds the dialog about this computer, which brings together the local abilities, the own server
 * card and what tools are asking or working on. Opening it starts three loads side by side, and
 * their results live in the injected services. From here the user can also add a tool, which
 * closes the dialog once the editor reports a result.
 */
import { Dialog, DialogRef } from '@angular/cdk/dialog';
import { Component, inject } from '@angular/core';

import { IconComponent } from '../../../../kit/icon/icon';
import { IconButtonComponent } from '../../../../kit/icon/icon-button';
import { failureText } from '../../../../services/failure-text';
import { ToastService } from '../../../../services/toast';
import { openMcpServerEditor } from '../editor/open-server-editor';
import { McpRequests } from '../requests/mcp-requests';
import { McpServers } from '../mcp-servers';
import { ServerQuestionComponent } from '../requests/server-question';
import { ServerTasksComponent } from '../requests/server-tasks';
import { AbilitiesComponent } from './abilities/abilities-section';
import { OwnServerCardComponent } from './own-server/own-server-card';

/** What Orvane can do on this computer, for itself and for other AI tools. */
@Component({
  selector: 'qx-this-computer',
  imports: [
    AbilitiesComponent,
    IconButtonComponent,
    IconComponent,
    OwnServerCardComponent,
    ServerQuestionComponent,
    ServerTasksComponent,
  ],
  host: { class: 'qx-dialog qx-dialog-large' },
  templateUrl: './this-computer.html',
  styles: `
    :host {
      height: 50rem;
    }

    .qx-dialog-body {
      display: grid;
      align-content: start;
      gap: var(--qx-space-6);
    }

    .questions {
      display: grid;
      gap: var(--qx-space-3);
    }
  `,
})
export class ThisComputerComponent {
  protected readonly requests = inject(McpRequests);
  private readonly servers = inject(McpServers);
  private readonly dialog = inject(Dialog);
  private readonly window = inject(DialogRef);
  private readonly toasts = inject(ToastService);

  constructor() {
    const { requests, servers } = this;
    // All three start before any is awaited, so a slow one does not hold up the others.
    const loads = [requests.loadQuestions(), requests.loadTasks(), servers.load()];
    // Promise.all rejects with the first failure, so several failed loads lead to one message. The
    // other loads still run to their end.
    Promise.all(loads).catch((error: unknown) =>
      this.toasts.error('Not everything could be read', failureText(error, 'Open it again.')),
    );
  }

  protected async connectTool(): Promise<void> {
    // A falsy result means that nothing came of the editor, and this dialog stays open.
    if (!(await openMcpServerEditor(this.dialog))) return;
    // It stands among the connectors, from where it is connected.
    this.close();
    // The dialog is already closing and the editor has done its work, so a failed refresh is
    // dropped without a message.
    await this.servers.load().catch(() => undefined);
  }

  protected close(): void {
    this.window.close();
  }
}
