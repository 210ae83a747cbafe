/*
 * Removes a connector, database connection or tool after asking what still uses it. If there are
 * usages, the dialog that lists them takes the place of the confirmation, and nothing is deleted.
 * Otherwise the user has to agree before the command for that kind is sent. The same dialog can
 * also be opened just to look at the usages.
 */
import { Dialog } from '@angular/cdk/dialog';
import { Injectable, inject } from '@angular/core';

import { IPC } from '#shared/channels';
import type { ConnectorUsage } from '#shared/connectors/connector-references';

import { ConfirmService } from '../../../kit/confirm/confirm';
import { openDialog } from '../../../kit/dialog/open-dialog';
import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';
import type { UsagesDialogData } from './usages-dialog';

/**
 * The keys are also sent as the kind when usages are asked for, so renaming one changes the
 * request. Each loss continues a sentence that starts with the quoted name: for a tool called
 * Notes the message begins "Notes" and its saved sign-in will be removed from this computer.
 */
const TEXTS = {
  api: {
    command: IPC.integrations.remove,
    kindLabel: 'connector',
    question: 'Delete connector?',
    loss: 'and its saved credential will be removed.',
    done: 'Connector deleted',
    failed: 'Connector not deleted',
  },
  database: {
    command: IPC.dataSources.remove,
    kindLabel: 'database connection',
    question: 'Delete database connection?',
    loss: 'and its saved password will be removed from this computer.',
    done: 'Connection deleted',
    failed: 'Connection not deleted',
  },
  mcp: {
    command: IPC.mcp.remove,
    kindLabel: 'tool',
    question: 'Remove this tool?',
    loss: 'and its saved sign-in will be removed from this computer.',
    done: 'Tool removed',
    failed: 'Tool not removed',
  },
} as const;

/**
 * The id goes into the requests, the name only into texts.
 */
interface Named {
  readonly id: string;
  readonly name: string;
}

/** Removes connectors that nothing uses, and shows what uses the others. */
@Injectable()
export class ConnectorRemoval {
  private readonly ipc = inject(IpcClient);
  private readonly dialog = inject(Dialog);
  private readonly confirmations = inject(ConfirmService);
  private readonly toasts = inject(ToastService);

  /** Answers whether it is gone. */
  async remove(kind: keyof typeof TEXTS, { id, name }: Named): Promise<boolean> {
    const { command, kindLabel, question, loss, done, failed } = TEXTS[kind];
    const isDone = await this.toasts.orTell(failed, async () => {
      // Asked anew at each removal instead of relying on a list that the page loaded earlier. A
      // failure here lands in the same message as a failed deletion, and no delete command is
      // sent.
      const usages = await this.ipc.invoke(IPC.connectors.usage, { kind, id });
      if (usages.length > 0) {
        await this.showUsages({ connectorName: name, kindLabel, usages, blockedDelete: true });
        return false;
      }
      const agreed = await this.confirmations.confirm({
        title: question,
        message: `"${name}" ${loss} Nothing uses it right now.`,
        confirmText: 'Delete',
        danger: true,
      });
      // Declining is not a failure: it answers false without a message.
      if (!agreed) return false;
      await this.ipc.invoke(command, { id });
      this.toasts.success(done, `"${name}" has been removed.`);
      return true;
    });
    // A missing result counts as not removed, so callers get a plain boolean.
    return isDone ?? false;
  }

  async showUsages(data: UsagesDialogData): Promise<void> {
    // Loaded when first needed. The import at the top is for a type only and does not pull the
    // dialog in.
    const { UsagesDialogComponent } = await import('./usages-dialog');
    await openDialog(this.dialog, UsagesDialogComponent, {
      data,
      ariaLabel: `What uses ${data.connectorName}`,
      disableClose: false,
    });
  }

  /**
   * Without blockedDelete the dialog is headed "Used by". Missing usages count as an empty list,
   * for which it shows its hint that nothing uses the connector yet.
   */
  usagesOf({ name, usages = [] }: { name: string; usages?: readonly ConnectorUsage[] }) {
    return this.showUsages({ connectorName: name, usages });
  }
}
