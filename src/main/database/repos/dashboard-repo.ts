import type { DashboardDefinition } from '#shared/dashboards/definition';
import { drillThroughTargetIds } from '#shared/dashboards/drill-through';
import { newDashboardId } from '#shared/dashboards/new-dashboard';
import { normalizeDashboard } from '#shared/dashboards/normalize-dashboard';
import type { Dashboard, DashboardLink, DashboardSummary } from '#shared/records/dashboard';

import { getDb, getRawDb, now, safeParse } from '../client';
import { dashboards } from '../schema/dashboards';
import type { RecordOf } from '../table';

type DashboardRow = RecordOf<typeof dashboards>;

export interface DashboardInput {
  readonly id?: string;
  readonly name: string;
  readonly category?: string;
  /** From anywhere: it is stored normalised. */
  readonly definition: object;
  readonly isTemplate?: boolean;
  readonly enabled?: boolean;
}

export interface DashboardListOptions {
  readonly includeTemplates?: boolean;
  /** "All" means every category. */
  readonly category?: string;
  /** Looked for in names and descriptions. */
  readonly search?: string;
}

/** A stored dashboard with the ids of those that it leads to. */
interface Entry {
  readonly row: DashboardRow;
  readonly definition: DashboardDefinition;
  readonly targets: readonly string[];
}

/** Dashboards, and how they lead to each other, which is worked out anew at each reading. */
export const dashboardRepo = {
  /** Last changed first. */
  list(options: DashboardListOptions = {}): DashboardSummary[] {
    const entries = readEntries();
    const ids = new Set(entries.map(({ row }) => row.id));
    const allTargets = new Set(entries.flatMap(({ targets }) => targets));
    return entries
      .filter(({ row }) => isWanted(row, options))
      .sort((a, b) => b.row.updatedAt.localeCompare(a.row.updatedAt))
      .map(({ row, definition, targets }) => ({
        id: row.id,
        name: row.name,
        description: row.description,
        category: row.category,
        tags: safeParse<string[]>(row.tagsJson, []),
        isTemplate: row.isTemplate,
        enabled: row.enabled,
        widgetCount: definition.widgets.length,
        sectionCount: definition.sections.length,
        showInDashboardList: definition.showInDashboardList ?? !allTargets.has(row.id),
        subDashboardIds: targets.filter((target) => ids.has(target)),
        parentDashboardIds: parentsOf(row.id, entries).map((parent) => parent.row.id),
        createdAt: row.createdAt,
        updatedAt: row.updatedAt,
      }));
  },

  get(id: string): Dashboard | null {
    const entries = readEntries();
    const entry = entries.find(({ row }) => row.id === id);
    if (!entry) return null;
    const parents = parentsOf(id, entries);
    return {
      ...entry.definition,
      isDrillThroughTarget: parents.length > 0,
      parentDashboards: parents.map(toLink),
      subDashboards: entry.targets
        .flatMap((target) => entries.find(({ row }) => row.id === target) ?? [])
        .map(toLink),
    };
  },

  /** The ids of those with a widget that may ask to be watched. Templates are none. */
  watchedIds: (): string[] =>
    getRawDb()
      .prepare(
        `SELECT id FROM dashboards WHERE is_template = 0 AND instr(definition_json, '"alert"') > 0`,
      )
      .all()
      .map(({ id }) => String(id)),

  /** A dashboard alone, without those that lead to it: no other one is read. */
  definition(id: string): DashboardDefinition | null {
    const row = getDb().one(dashboards, { id });
    return row && toEntry(row).definition;
  },

  /** Stores a dashboard and returns its definition. It is enabled and no template unless the input says so. */
  upsert(input: DashboardInput): DashboardDefinition {
    const given = Object(input.definition);
    const time = now();
    const definition = normalizeDashboard({
      ...given,
      id: input.id || given.id || newDashboardId(),
      name: input.name,
      category: input.category || given.category || 'General',
      createdAt: given.createdAt || time,
      updatedAt: time,
    });
    const { id, name, description, category, schemaVersion, refreshInterval } = definition;
    getDb().upsert(dashboards, {
      id,
      name,
      description,
      category,
      schemaVersion,
      tagsJson: JSON.stringify(definition.tags),
      refreshInterval,
      definitionJson: JSON.stringify(definition),
      isTemplate: input.isTemplate ?? false,
      enabled: input.enabled ?? true,
      createdAt: definition.createdAt,
      updatedAt: definition.updatedAt,
    });
    return definition;
  },

  /** Whether there was such a dashboard. */
  delete: (id: string): boolean => getDb().delete(dashboards, { id }) > 0,

  /** Stores a copy, which leads to the same dashboards, and returns its definition. */
  duplicate(id: string, newName?: string, fromMarketplace = false): DashboardDefinition | null {
    const dashboard = dashboardRepo.get(id);
    return (
      dashboard &&
      dashboardRepo.upsert({
        id: newDashboardId(),
        name: newName || `${dashboard.name} (Copy)`,
        definition: {
          ...dashboard,
          createdAt: now(),
          ...(fromMarketplace && { fromMarketplace }),
        },
      })
    );
  },
};

/** The dashboards as they were read last: most have not changed since, and each is long. */
let lastRead: ReadonlyMap<string, Entry> = new Map();

/** Every stored dashboard, in the order of the table. */
function readEntries(): Entry[] {
  const entries = getDb()
    .list(dashboards, { order: ['rowid asc'] })
    .map(toEntry);
  lastRead = new Map(entries.map((entry) => [entry.row.id, entry]));
  return entries;
}

function toEntry(row: DashboardRow): Entry {
  const { id, name, description, category, definitionJson } = row;
  const known = lastRead.get(id);
  const columns = { id, name, description, category };
  if (known?.row.definitionJson === definitionJson) {
    return { ...known, row, definition: { ...known.definition, ...columns } };
  }
  const stored = safeParse<object>(definitionJson, {});
  const definition = normalizeDashboard({ ...stored, ...columns });
  return { row, definition, targets: drillThroughTargetIds(definition) };
}

const parentsOf = (id: string, entries: readonly Entry[]) =>
  entries.filter(({ row, targets }) => row.id !== id && targets.includes(id));

const toLink = ({ row: { id, name } }: Entry): DashboardLink => ({ id, name });

function isWanted(row: DashboardRow, options: DashboardListOptions): boolean {
  const { includeTemplates = false, category, search = '' } = options;
  const texts = [row.name, row.description].map((text) => text.toLowerCase());
  return (
    (includeTemplates || !row.isTemplate) &&
    (!category || category === 'All' || category === row.category) &&
    texts.some((text) => text.includes(search.toLowerCase()))
  );
}
