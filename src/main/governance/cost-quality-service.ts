import { IPC_EVENTS } from '#shared/channels';
import type {
  CostAuthorization,
  CostConfigurationDraft,
  CostDecision,
  CostQualityStatus,
  CostUsageEvent,
  PlannedAiCall,
} from '#shared/governance/cost-quality';

import { currentActor, recordAudit } from '../audit/audit';
import { eventBus } from '../core/event-bus';
import { generateId } from '../core/generate-id';
import { now } from '../database/client';
import { taskRepo } from '../database/repos/task-repo';
import { policyService } from '../policy/policy-service';
import { getSettings } from '../settings/settings';
import { attributeCall } from './call-attribution';
import { decideAiCall } from './call-decision';
import { normalizeConfiguration } from './cost-configuration';
import {
  addToState,
  type CostQualityState,
  loadState,
  saveState,
  setStateAside,
  UnreadableCostStateError,
} from './cost-quality-state';
import { budgetStatus, estimateCost, findPricing, freeOfCharge, sumMoney } from './spending';
import { qualityBetween } from './task-quality';
import { availableScopes, buildBreakdown, usageByScope, usageTotals } from './usage-report';

const MAX_ANALYZED_TASKS = 25_000;
const MAX_TOKENS = 100_000_000;
const MAX_RECENT = 100;
const SOURCE = 'cost-quality';

/** Calls that were let through and are still under way, by the id of their authorization. */
const reservations = new Map<string, CostAuthorization>();

/**
 * Prices AI calls, keeps them within the monthly budgets, and measures how well tasks go. Whoever
 * makes a call asks for its authorization first, and then records or releases it.
 */
export const costQualityService = {
  status(): CostQualityStatus {
    const { configuration, usage, decisions } = loadState();
    const month = monthWindow();
    const ledger = ledgerOf(month, usage);
    const scopes = usageByScope(ledger.usage);
    return {
      canManage: true,
      month: month.label,
      currency: 'USD',
      configuration,
      totals: usageTotals(ledger.usage),
      quality: qualityBetween(
        month.start,
        month.end,
        MAX_ANALYZED_TASKS,
        configuration.qualityTargets,
      ),
      budgets: configuration.budgets
        .filter(({ enabled }) => enabled)
        .map((budget) => budgetStatus(budget, ledger)),
      availableScopes: availableScopes(scopes),
      breakdown: buildBreakdown(scopes),
      recentUsage: ledger.usage.slice(0, MAX_RECENT),
      recentDecisions: decisions.slice(0, MAX_RECENT),
    };
  },

  /**
   * Stores a configuration. Where the stored data cannot be read, this begins anew and keeps the
   * damaged texts under other settings keys.
   */
  updateConfiguration(draft: CostConfigurationDraft): CostQualityStatus {
    const configuration = normalizeConfiguration(draft);
    const before = loadOrBeginAnew();
    saveState({ ...before, configuration });
    recordAudit({
      action: 'Cost Quality Governance Updated',
      actor: currentActor(),
      oldValue: before.configuration,
      newValue: configuration,
      source: SOURCE,
    });
    publish();
    return costQualityService.status();
  },

  /** Fails with a sentence for the user when the budgets leave no room for the call. */
  authorizeAiCall(call: PlannedAiCall): CostAuthorization {
    const { taskId = null, agentName = call.providerName, model, operation, inputTokens } = call;
    const { configuration, usage } = loadState();
    const { pricingRules, outputReservationTokens } = configuration;
    const attribution = attributeCall(call);
    // An agent in the cloud may have the same name, and its price is not that of this one.
    const ownRules = call.isFree
      ? pricingRules.filter(({ providerId }) => providerId === attribution.providerId)
      : pricingRules;
    const pricing =
      findPricing(ownRules, attribution) ?? (call.isFree ? freeOfCharge(attribution) : null);
    const cost = estimateCost(pricing, inputTokens, outputReservationTokens);
    const ledger = ledgerOf(monthWindow(), usage);
    const { outcome, reason } =
      refusalOfRun(taskId, cost, usage) ??
      decideAiCall(configuration, { ...attribution, providerName: agentName }, cost, ledger);
    const decision = {
      id: generateId('CD'),
      taskId,
      providerName: agentName,
      model,
      outcome,
      reason,
      projectedCostUsd: cost,
      createdAt: now(),
    };
    addToState({ decisions: [decision] });

    if (outcome === 'denied') {
      recordAudit({
        action: 'AI Cost Budget Denied',
        newValue: { taskId, provider: agentName, model, reason },
        source: SOURCE,
      });
      publish();
      throw new Error(`Cost governance blocked this AI call. ${reason}`);
    }
    const authorization = {
      id: generateId('CA'),
      taskId,
      operation,
      inputTokens,
      reservedCostUsd: cost,
      pricing,
      attribution,
    };
    reservations.set(authorization.id, authorization);
    if (outcome !== 'allowed') publish();
    return authorization;
  },

  /** Books a call that was made, with the true length of its input where the provider told it. */
  recordAiCall(
    authorization: CostAuthorization,
    outputTokens: number,
    inputTokens = authorization.inputTokens,
  ): CostUsageEvent {
    if (!reservations.delete(authorization.id)) {
      throw new Error('Cost authorization is no longer active.');
    }
    const { taskId, operation, pricing, attribution } = authorization;
    const read = boundedTokens(inputTokens);
    const written = boundedTokens(outputTokens);
    const event = {
      id: generateId('CU'),
      taskId,
      operation,
      inputTokens: read,
      outputTokens: written,
      estimatedCostUsd: estimateCost(pricing, read, written),
      recordedAt: now(),
      ...attribution,
    };
    addToState({ usage: [event] });
    publish();
    return event;
  },

  /** Forgets a call that was not made after all. */
  releaseAuthorization(authorization: CostAuthorization | null | undefined): void {
    if (authorization) reservations.delete(authorization.id);
  },
};

const boundedTokens = (count: number): number =>
  Number.isFinite(count) ? Math.min(Math.max(Math.round(count), 0), MAX_TOKENS) : 0;

/**
 * What the policy says against one more call of a task's run, if it sets a ceiling: by what the run
 * has cost since it started, what is under way, and this call.
 */
function refusalOfRun(
  taskId: string | null,
  cost: number | null,
  usage: readonly CostUsageEvent[],
): Pick<CostDecision, 'outcome' | 'reason'> | undefined {
  const task = taskId ? taskRepo.get(taskId) : null;
  // The chat about a task goes on after its run.
  if (!task?.startedAt || task.completedAt) return undefined;
  const { startedAt } = task;
  if (getSettings().governancePolicy.maxEstimatedCostUsd === null) return undefined;
  const spent = usage
    .filter((event) => event.taskId === taskId && event.recordedAt >= startedAt)
    .map(({ estimatedCostUsd }) => estimatedCostUsd);
  const reserved = [...reservations.values()]
    .filter((authorization) => authorization.taskId === taskId)
    .map(({ reservedCostUsd }) => reservedCostUsd);
  const costs = [...spent, ...reserved, cost];
  const estimatedCostUsd = costs.includes(null) ? undefined : sumMoney(costs);
  const { outcome, reason } = policyService.evaluate({
    action: 'cost.run',
    context: { taskId: task.id, estimatedCostUsd },
  });
  return outcome === 'deny' ? { outcome: 'denied', reason } : undefined;
}

interface Month {
  /** "2026-05". */
  readonly label: string;
  readonly start: string;
  /** The first moment after it. */
  readonly end: string;
}

/** The current calendar month in UTC. */
function monthWindow(): Month {
  const today = new Date();
  const first = (offset: number) =>
    new Date(Date.UTC(today.getUTCFullYear(), today.getUTCMonth() + offset)).toISOString();
  const start = first(0);
  return { label: start.slice(0, 7), start, end: first(1) };
}

const ledgerOf = ({ start, end }: Month, usage: readonly CostUsageEvent[]) => ({
  usage: usage.filter(({ recordedAt }) => recordedAt >= start && recordedAt < end),
  reservations: [...reservations.values()],
});

function loadOrBeginAnew(): CostQualityState {
  try {
    return loadState();
  } catch (error) {
    if (!(error instanceof UnreadableCostStateError)) throw error;
    recordAudit({
      action: 'Cost Quality Governance Reset',
      actor: currentActor(),
      newValue: { damagedDataKeptAs: setStateAside() },
      source: SOURCE,
    });
    return loadState();
  }
}

/** Screens load the status again. */
function publish(): void {
  eventBus.publish(IPC_EVENTS.costQualityUpdated, { at: now() });
}
