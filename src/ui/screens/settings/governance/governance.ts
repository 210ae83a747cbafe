import { Injectable, computed, inject, signal } from '@angular/core';

import { IPC } from '#shared/channels';
import type { GovernanceAction, GovernanceDecision } from '#shared/governance/governance-decision';
import { DEFAULT_GOVERNANCE_POLICY } from '#shared/governance/governance-policy';

import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { LoadedValue } from '../../../services/loaded-value';
import { SettingsStore } from '../../../services/settings-store';
import { ToastService } from '../../../services/toast';
import { PageStatus } from '../page-status';
import { type TrialValues, dryRunContext } from './dry-run';
import { type PolicyDraft, draftOf, policyOf } from './policy-draft';

/** As many as are kept. */
const MOST_DECISIONS = 200;

/** The governance policy while it is edited, a trial of it, and what it has decided. */
@Injectable()
export class Governance {
  private readonly ipc = inject(IpcClient);
  private readonly store = inject(SettingsStore);
  private readonly status = inject(PageStatus);
  private readonly toasts = inject(ToastService);

  /** What the user has changed and not saved yet. The rest shows as it is stored. */
  private readonly changes = signal<Partial<PolicyDraft>>({});
  private readonly stored = computed(() =>
    draftOf(this.store.settings()?.governancePolicy ?? DEFAULT_GOVERNANCE_POLICY),
  );
  readonly draft = computed((): PolicyDraft => ({ ...this.stored(), ...this.changes() }));
  readonly hasChanges = computed(
    () => JSON.stringify(this.draft()) !== JSON.stringify(this.stored()),
  );

  readonly action = signal<GovernanceAction>('provider.use');
  readonly trial = signal<TrialValues>({ method: 'GET' });
  /** What the saved policy said of the last trial. */
  readonly verdict = signal<GovernanceDecision | null>(null);

  private readonly known = new LoadedValue<readonly GovernanceDecision[]>([]);
  /** Newest first. */
  readonly decisions = this.known.value;

  /** A save or a trial runs. */
  readonly busy = signal(false);
  readonly error = signal('');

  change(changes: Partial<PolicyDraft>): void {
    this.changes.update((all) => ({ ...all, ...changes }));
  }

  changeTrial(values: TrialValues): void {
    this.trial.update((all) => ({ ...all, ...values }));
  }

  save(): Promise<void> {
    return this.run('Unable to save the governance policy.', async () => {
      const saved = this.changes();
      await this.store.update({ governancePolicy: policyOf(this.draft()) });
      this.settle(saved);
      this.verdict.set(null);
      this.status.tell('Governance policy saved. New executions use it immediately.');
    });
  }

  evaluate(): Promise<void> {
    return this.run('Unable to evaluate the policy.', async () => {
      this.verdict.set(null);
      const action = this.action();
      const context = dryRunContext(action, this.trial());
      this.verdict.set(await this.ipc.invoke(IPC.policy.dryRun, { action, context }));
      await this.readDecisions();
    });
  }

  async loadDecisions(): Promise<void> {
    if (this.busy()) return;
    try {
      await this.readDecisions();
    } catch (error) {
      this.error.set(failureText(error, 'The recent decisions could not be read.'));
    }
  }

  private async readDecisions(): Promise<void> {
    await this.known.load(() => this.ipc.invoke(IPC.policy.decisions, { limit: MOST_DECISIONS }));
  }

  private async run(failure: string, task: () => Promise<void>): Promise<void> {
    const tell = (error: unknown) => this.error.set(failureText(error, failure));
    await this.toasts.once(this.busy, tell, async () => {
      this.error.set('');
      await task();
    });
  }

  /** What the user has changed again meanwhile is still to be saved. */
  private settle(saved: Partial<PolicyDraft>): void {
    const isSaved = ([name, value]: [string, unknown]) =>
      Object.entries(saved).some(([other, then]) => other === name && then === value);
    this.changes.update((all) =>
      Object.fromEntries(Object.entries(all).filter((change) => !isSaved(change))),
    );
  }
}
