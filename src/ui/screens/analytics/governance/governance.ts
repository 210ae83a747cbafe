import { Injectable, computed, inject, signal } from '@angular/core';

import { IPC, IPC_EVENTS } from '#shared/channels';
import type {
  CostConfigurationDraft,
  CostQualityStatus,
  CostScope,
} from '#shared/governance/cost-quality';

import { failureText } from '../../../services/failure-text';
import { IpcClient } from '../../../services/ipc-client';
import { ProviderStore } from '../../../services/provider-store';
import { refreshAfter } from '../../../services/refresh-after';
import { ToastService } from '../../../services/toast';

export type PricingDraft = CostConfigurationDraft['pricingRules'][number];
export type BudgetDraft = CostConfigurationDraft['budgets'][number];

/** Figures change with every AI call. Nobody reads faster than this. */
const REFRESH_EVERY_MS = 1000;

const IN_FORCE = 'New AI calls now use the updated pricing and budget policy.';
const UNFINISHED =
  'What you began to type is not part of it yet: fill in the empty fields beside it, and save again.';

const noBudget: BudgetDraft = {
  scopeType: 'workspace',
  scopeId: '',
  scopeName: '',
  monthlyLimitUsd: 50,
  warningPercent: 0.8,
  enabled: true,
};

/** What AI calls cost this month, and the rules as the user edits them until they are saved. */
@Injectable()
export class Governance {
  private readonly ipc = inject(IpcClient);
  private readonly toasts = inject(ToastService);
  private readonly agents = inject(ProviderStore);

  private readonly received = signal<CostQualityStatus | null>(null);
  readonly status = computed(() => {
    const status = this.received();
    return status && this.withAgentNames(status);
  });
  readonly loading = signal(true);
  /** A save is under way. */
  readonly busy = signal(false);
  readonly error = signal('');
  readonly configuration = signal<CostConfigurationDraft | null>(null);
  readonly pricingForm = signal<PricingDraft>(emptyPricing(null));
  readonly budgetForm = signal<BudgetDraft>(noBudget);
  /** Forms in which the user has typed since they were filled. */
  private readonly typed = new Set<'pricing' | 'budget'>();
  /** The form that was filled for the user last, who goes on there. */
  readonly filled = signal<{ readonly form: 'pricing' | 'budget' } | null>(null);

  /** Calls go on without a price until the user gives one. */
  readonly lacksPrice = computed(() => emptyPricing(this.status()).providerId !== '');

  constructor() {
    refreshAfter([IPC_EVENTS.costQualityUpdated], REFRESH_EVERY_MS, async () => {
      // What the user is editing stays as it is.
      this.received.set(await this.ipc.invoke(IPC.costQuality.status));
    });
  }

  async load(showLoading = true): Promise<void> {
    if (showLoading) this.loading.set(true);
    this.error.set('');
    void this.agents.load().catch(() => undefined);
    try {
      this.take(await this.ipc.invoke(IPC.costQuality.status));
    } catch (error) {
      this.error.set(failureText(error, 'The cost and quality data could not be loaded.'));
    } finally {
      this.loading.set(false);
    }
  }

  /** Saves what stands in the forms too: who typed a budget and saves wants that budget. */
  async saveConfiguration(): Promise<void> {
    if (this.busy()) return;
    if (this.typed.has('pricing')) this.upsertPricing();
    if (this.typed.has('budget')) this.upsertBudget();
    const configuration = this.configuration();
    if (!configuration) return;
    this.busy.set(true);
    this.error.set('');
    try {
      const pricingRules = [...configuration.pricingRules];
      const budgets = [...configuration.budgets];
      const changed = { ...configuration, pricingRules, budgets };
      this.take(await this.ipc.invoke(IPC.costQuality.updateConfiguration, changed));
      this.toasts.success('Governance Saved', this.typed.size > 0 ? UNFINISHED : IN_FORCE);
    } catch (error) {
      this.error.set(failureText(error, 'The rules could not be saved.'));
      this.toasts.error('Governance Save Failed', this.error());
    } finally {
      this.busy.set(false);
    }
  }

  change(change: Partial<CostConfigurationDraft>): void {
    this.configuration.update((configuration) => configuration && { ...configuration, ...change });
  }

  changePricing(change: Partial<PricingDraft>): void {
    this.typed.add('pricing');
    this.pricingForm.update((form) => ({ ...form, ...change }));
  }

  changeBudget(change: Partial<BudgetDraft>): void {
    this.typed.add('budget');
    this.budgetForm.update((form) => ({ ...form, ...change }));
  }

  upsertPricing(): void {
    const configuration = this.configuration();
    const rule = trimmed(this.pricingForm(), ['providerId', 'providerName', 'modelPattern']);
    if (!configuration || !rule) return;
    this.change({ pricingRules: withEntry(configuration.pricingRules, rule) });
    this.pricingForm.set(emptyPricing(null));
    this.typed.delete('pricing');
  }

  upsertBudget(): void {
    const configuration = this.configuration();
    const budget = trimmed(this.budgetForm(), ['scopeId', 'scopeName']);
    if (!configuration || !budget) return;
    this.change({ budgets: withEntry(configuration.budgets, budget) });
    this.budgetForm.set(noBudget);
    this.typed.delete('budget');
  }

  /** Begins a price for the newest call that has none, or goes on with the one that was begun. */
  startPricing(): void {
    if (!this.pricingForm().providerId) this.pricingForm.set(emptyPricing(this.status()));
    this.filled.set({ form: 'pricing' });
  }

  editPricing(rule: PricingDraft): void {
    this.pricingForm.set(rule);
    this.typed.delete('pricing');
    this.filled.set({ form: 'pricing' });
  }

  editBudget(budget: BudgetDraft): void {
    this.budgetForm.set(budget);
    this.typed.delete('budget');
    this.filled.set({ form: 'budget' });
  }

  /** What the form holds of a removed rule can be added as a new one. */
  removePricing(removed: PricingDraft): void {
    const rules = this.configuration()?.pricingRules ?? [];
    this.change({ pricingRules: rules.filter((rule) => rule !== removed) });
    this.pricingForm.update((form) => withoutId(form, removed.id));
  }

  removeBudget(removed: BudgetDraft): void {
    const budgets = this.configuration()?.budgets ?? [];
    this.change({ budgets: budgets.filter((budget) => budget !== removed) });
    this.budgetForm.update((form) => withoutId(form, removed.id));
  }

  useScope({ scopeType, scopeId, scopeName }: CostScope): void {
    this.budgetForm.update((form) => ({ ...form, scopeType, scopeId, scopeName }));
  }

  /** Begins a budget for what stands in the table. */
  startBudget(scope: CostScope): void {
    this.budgetForm.set(noBudget);
    this.typed.delete('budget');
    this.useScope(scope);
    this.filled.set({ form: 'budget' });
  }

  /** What is recorded of an agent is its kind: two servers of the user's own would look alike. */
  private withAgentNames(status: CostQualityStatus): CostQualityStatus {
    const named = <Scope extends CostScope>(scope: Scope): Scope =>
      scope.scopeType === 'provider'
        ? { ...scope, scopeName: this.agents.nameOf(scope.scopeId, scope.scopeName) }
        : scope;
    return {
      ...status,
      availableScopes: status.availableScopes.map(named),
      breakdown: status.breakdown.map(named),
    };
  }

  private take(status: CostQualityStatus): void {
    this.received.set(status);
    this.configuration.set(status.configuration);
    const workspace = status.availableScopes.find(({ scopeType }) => scopeType === 'workspace');
    if (!this.budgetForm().scopeId && workspace) this.useScope(workspace);
    if (!this.pricingForm().providerId && !this.typed.has('pricing')) {
      this.pricingForm.set(emptyPricing(status));
    }
  }
}

/** A new rule begins with the newest call that has no price, and would have none now. */
function emptyPricing(status: CostQualityStatus | null): PricingDraft {
  const unpriced = status?.recentUsage.find(
    ({ estimatedCostUsd, providerId, model }) =>
      estimatedCostUsd === null &&
      !status.configuration.pricingRules.some(
        (rule) => rule.providerId === providerId && rule.modelPattern === model,
      ),
  );
  return {
    providerId: unpriced?.providerId ?? '',
    providerName: unpriced?.providerName ?? '',
    modelPattern: unpriced?.model ?? '',
    inputUsdPerMillionTokens: 0,
    outputUsdPerMillionTokens: 0,
  };
}

/** The draft without blanks around its texts; nothing when one of them is blank. */
function trimmed<Draft extends object>(
  draft: Draft,
  texts: readonly (keyof Draft)[],
): Draft | undefined {
  const entries = texts.map((name) => [name, String(draft[name]).trim()]);
  return entries.every(([, text]) => text)
    ? { ...draft, ...Object.fromEntries(entries) }
    : undefined;
}

/** An entry with a known id takes that one's place. */
function withEntry<Entry extends { readonly id?: string }>(
  entries: readonly Entry[],
  changed: Entry,
): readonly Entry[] {
  const isKnown = changed.id !== undefined && entries.some(({ id }) => id === changed.id);
  return isKnown
    ? entries.map((entry) => (entry.id === changed.id ? changed : entry))
    : [...entries, changed];
}

function withoutId<Draft extends { readonly id?: string }>(form: Draft, id?: string): Draft {
  if (id === undefined || form.id !== id) return form;
  const { id: _, ...rest } = form;
  return rest as Draft;
}
