/*
 * Pages through the recorded failures handed in as dialog data, copies single entries, and clears
 * the history after a confirmation. The list is sorted once at creation and does not change while
 * the dialog is open; only the page, the copy mark and the clearing flag are signals. A successful
 * clearing closes the dialog with true, the close method with false.
 */
import { DIALOG_DATA, DialogRef } from '@angular/cdk/dialog';
import { Component, DestroyRef, computed, inject, signal } from '@angular/core';
import { RouterLink } from '@angular/router';

import { adviceFor } from '#shared/ai/failure-advice';
import { IPC } from '#shared/channels';
import type { ProviderConfig, ProviderStats } from '#shared/records/provider';
import { counted } from '#shared/text/counted';

import { StatusBadgeComponent } from '../../../kit/badge/status-badge';
import { ConfirmService } from '../../../kit/confirm/confirm';
import { IconComponent } from '../../../kit/icon/icon';
import { IconButtonComponent } from '../../../kit/icon/icon-button';
import { copyToClipboard } from '../../../kit/small/clipboard';
import { momentText } from '../../../kit/time/moment-text';
import { IpcClient } from '../../../services/ipc-client';
import { ToastService } from '../../../services/toast';

/**
 * What the opener passes in. Without stats the dialog shows an empty history with a count of zero.
 */
export interface AgentErrorHistoryData {
  readonly provider: Pick<ProviderConfig, 'active' | 'apiProtocol' | 'baseUrl'>;
  readonly agentLabel: string;
  /**
   * The count and the kept entries are separate values, and the count may be higher than the
   * number of entries.
   */
  readonly stats?: Pick<ProviderStats, 'errors' | 'recentErrors'>;
  /** Clears the history of all agents in place of the dialog. */
  onClearErrors?(): Promise<unknown>;
}

/**
 * Derived from the stats record, so a change to its entries is caught here by the compiler.
 */
type ErrorEntry = ProviderStats['recentErrors'][number];

const PAGE_SIZE = 5;
/** How long an entry shows that it was copied, in milliseconds. */
const CONFIRMATION = 2000;

/** The failed calls of one agent. It closes with true once the history was cleared. */
@Component({
  selector: 'qx-agent-error-history-dialog',
  imports: [IconButtonComponent, IconComponent, RouterLink, StatusBadgeComponent],
  host: { class: 'qx-dialog', role: 'dialog', 'aria-labelledby': 'error-history-title' },
  templateUrl: './agent-error-history-dialog.html',
  styleUrl: './agent-error-history-dialog.css',
})
export class AgentErrorHistoryDialogComponent {
  protected readonly counted = counted;
  protected readonly data = inject<AgentErrorHistoryData>(DIALOG_DATA);
  private readonly dialog = inject<DialogRef<boolean>>(DialogRef);
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly confirmService = inject(ConfirmService);

  /**
   * Sorts a copy, as the array belongs to the opener. The times are compared as text in reverse,
   * which puts the newest first as long as they share a sortable format such as ISO 8601.
   */
  protected readonly errors = (this.data.stats?.recentErrors ?? []).toSorted((one, other) =>
    other.at.localeCompare(one.at),
  );
  /**
   * Falls back to the number of entries only when there are no stats; a recorded count of 0 is
   * kept.
   */
  protected readonly totalErrorCount = this.data.stats?.errors ?? this.errors.length;
  /** Failures that were counted, and whose description is not kept. */
  protected readonly unexplainedCount = Math.max(0, this.totalErrorCount - this.errors.length);
  /**
   * At least 1, so that an empty history still has a valid page: 12 entries give 3 pages, none
   * give 1.
   */
  protected readonly totalPages = Math.max(1, Math.ceil(this.errors.length / PAGE_SIZE));

  protected readonly currentPage = signal(1);
  /**
   * Pages count from 1 and indexes from 0: page 3 starts at index 10.
   */
  protected readonly firstIndex = computed(() => (this.currentPage() - 1) * PAGE_SIZE);
  /**
   * The slice may run past the end: with 12 entries, page 3 asks for 10 to 15 and gets the last
   * two.
   */
  protected readonly shown = computed(() =>
    this.errors.slice(this.firstIndex(), this.firstIndex() + PAGE_SIZE),
  );
  protected readonly copiedIndex = signal<number | null>(null);
  protected readonly clearing = signal(false);
  private copiedTimer: ReturnType<typeof setTimeout> | undefined;

  constructor() {
    // A timer still pending when the dialog goes away would otherwise fire for a destroyed
    // component.
    inject(DestroyRef).onDestroy(() => clearTimeout(this.copiedTimer));
  }

  protected prevPage(): void {
    this.currentPage.update((page) => Math.max(1, page - 1));
  }

  protected nextPage(): void {
    this.currentPage.update((page) => Math.min(this.totalPages, page + 1));
  }

  protected formatTime(at: string): string {
    // An empty text from momentText gives way to the raw time, so the entry never lacks one.
    return momentText(at, 'exact') || at;
  }

  protected readonly adviceFor = adviceFor;
  /**
   * The fallback also covers an empty op, which a nullish check would let through.
   */
  protected readonly nameOf = ({ op }: ErrorEntry): string => op || 'AI:OPERATION';

  protected async copyError(entry: ErrorEntry, index: number): Promise<void> {
    if (!(await copyToClipboard(`[${this.nameOf(entry)}] ${entry.at}\n${entry.message}`))) {
      this.toasts.error('Could not copy to clipboard');
      return;
    }
    this.copiedIndex.set(index);
    this.toasts.success('Error details copied to clipboard');
    // Without this, copying a second entry 1.5 seconds after the first would lose its mark after
    // half a second, when the first timer fires.
    clearTimeout(this.copiedTimer);
    this.copiedTimer = setTimeout(() => this.copiedIndex.set(null), CONFIRMATION);
  }

  protected async confirmClearErrors(): Promise<void> {
    if (this.clearing()) return;
    const agreed = await this.confirmService.confirm({
      title: 'Clear recorded agent errors?',
      message:
        'Forgets the error count and descriptions Orvane kept for all agents. New failures will continue to be recorded.',
      confirmText: 'Clear Error History',
      icon: 'trash',
      danger: true,
    });
    // Asked again because the confirmation took time, in which another clearing may have begun.
    if (!agreed || this.clearing()) return;
    await this.toasts.once(this.clearing, 'Could not clear error history', async () => {
      // The callback replaces the IPC call. The nullish check looks at the returned promise, not
      // at its result, so a callback that resolves to undefined does not trigger the call as well.
      // If either rejects, the two lines below are skipped and the dialog stays open.
      await (this.data.onClearErrors?.() ?? this.ipc.invoke(IPC.metrics.clearAgentErrors));
      this.toasts.success('Error history cleared');
      this.dialog.close(true);
    });
  }

  protected close(): void {
    this.dialog.close(false);
  }
}
