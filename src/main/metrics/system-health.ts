import type { HealthState, SystemHealth } from '#shared/channels/metrics';

import { getDb, getRawDb } from '../database/client';
import { mcpServers } from '../database/schema/integrations';
import { mcpManager } from '../mcp/mcp-manager';
import { organizationContextService } from '../organization/organization-context-service';
import { workerPool } from '../workers/worker-pool';

export function systemHealth(): SystemHealth {
  const database = checkDatabase();
  return {
    database,
    scheduler: 'up',
    providers: checkProviders(),
    workers: checkWorkers(),
    // Which servers are wanted stands in the database.
    mcpServers: database === 'up' ? checkMcp() : 'degraded',
  };
}

function checkDatabase(): HealthState {
  try {
    getRawDb().prepare('SELECT 1').get();
    return getRawDb().isDamaged ? 'down' : 'up';
  } catch {
    return 'down';
  }
}

/**
 * Somebody who has not set up an agent yet has no fault to look for. An organization without agents,
 * or one that has not been heard of for long, does.
 */
function checkProviders(): HealthState {
  const { inOrganization, stale, agents } = organizationContextService.current();
  return inOrganization && (stale || agents.length === 0) ? 'degraded' : 'up';
}

/** Only workers that were needed so far count. */
function checkWorkers(): HealthState {
  const workers = Object.values(workerPool.health());
  const failed = workers.filter(({ healthy }) => !healthy);
  if (failed.length === 0) return 'up';
  return failed.length === workers.length ? 'down' : 'degraded';
}

function checkMcp(): HealthState {
  const wanted = getDb().count(mcpServers, { enabled: true });
  return mcpManager.connectedCount() >= wanted ? 'up' : 'degraded';
}
