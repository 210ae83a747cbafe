import type { DashboardDefinition, DashboardWidget } from '#shared/dashboards/definition';
import { normalizeQuery } from '#shared/dashboards/normalize-dashboard';
import { messageOf } from '#shared/errors';
import { plainText, recordOf } from '#shared/workflow/json-value';

import type { AskModel } from '../../apps/drafting/ask-model';
import { createLogger } from '../../core/logger';
import { alignFilterValues } from './align-filter-values';
import type { PreparedData } from './prepared-data';
import { REPAIR_SYSTEM, repairRequest } from './prompts';
import { reflowLayout } from './reflow-layout';
import { RECORDS_WIDGET, schemaDashboardWidgets } from './schema-widgets';
import { hasData, sqlSourceOf } from './sql-source';
import { widgetProblem } from './widget-problem';

/** With fewer of them, a dashboard is completed from the schema. */
const FEWEST_WIDGETS = 4;
/** Below everything else. */
const LAST = 10_000;

const log = createLogger('dashboard-data-generation');

interface Checked {
  readonly widget: DashboardWidget;
  readonly problem?: string | undefined;
}

/**
 * Points every widget of a drafted dashboard at the database and tries its query there. What fails goes
 * back to the model once, and is left out if it still fails.
 */
export async function groundSqlWidgets(
  dashboard: DashboardDefinition,
  prepared: PreparedData,
  ask: AskModel,
  signal?: AbortSignal,
): Promise<DashboardDefinition> {
  const { connection } = prepared;
  const check = async (widget: DashboardWidget): Promise<Checked> => ({
    widget,
    problem: hasData(widget) ? await widgetProblem(widget, connection.id, signal) : undefined,
  });
  const drafted = dashboard.widgets.map((widget) =>
    hasData(widget)
      ? { ...widget, dataSource: { ...widget.dataSource, ...sqlSourceOf(connection) } }
      : widget,
  );
  const checked = await inTurn(drafted, check);
  const widgets = working(await repaired(checked, prepared, ask, check, signal));

  // Also what fails tells what the dashboard is about.
  const statements = drafted.map(({ dataSource }) => dataSource.sqlQuery ?? '');
  const additions = schemaWidgets(prepared, statements, check, signal);
  const sectionId = dashboard.sections[0]?.id;
  if (widgets.filter(hasData).length < FEWEST_WIDGETS) {
    const titles = new Set(widgets.map(titleKey));
    const missing = (await additions()).filter((widget) => !titles.has(titleKey(widget)));
    for (const widget of missing) {
      const { layout } = widget;
      widgets.push({
        ...widget,
        sectionId,
        layout: { ...layout, y: layout.y + lowerEdge(widgets) },
      });
    }
    if (missing.length > 0) {
      log.info('Completed a generated dashboard from the schema', { widgets: missing.length });
    }
  }
  const aligned = await inTurn(widgets, (widget) =>
    hasData(widget) ? alignFilterValues(widget, prepared, signal) : Promise.resolve(widget),
  );
  if (aligned.some(hasData) && !aligned.some(listsRecords)) {
    const records = (await additions()).find(({ id }) => id === RECORDS_WIDGET);
    if (records) aligned.push({ ...records, sectionId, layout: { ...records.layout, y: LAST } });
  }
  if (!aligned.some(hasData)) {
    throw new Error(
      `None of the generated widgets could query "${connection.name}". Try again, or describe the charts you want more concretely.`,
    );
  }
  return { ...dashboard, widgets: reflowLayout(aligned, dashboard.sections) };
}

/** The widgets that the schema alone gives and that work, made when they are first needed. */
function schemaWidgets(
  prepared: PreparedData,
  statements: readonly string[],
  check: (widget: DashboardWidget) => Promise<Checked>,
  signal: AbortSignal | undefined,
): () => Promise<readonly DashboardWidget[]> {
  let made: readonly DashboardWidget[] | undefined;
  return async () =>
    (made ??= (await inTurn(await schemaDashboardWidgets(prepared, statements, signal), check))
      .filter(({ problem }) => !problem)
      .map(({ widget }) => widget));
}

async function repaired(
  checked: readonly Checked[],
  prepared: PreparedData,
  ask: AskModel,
  check: (widget: DashboardWidget) => Promise<Checked>,
  signal: AbortSignal | undefined,
): Promise<readonly Checked[]> {
  const broken = checked.flatMap(({ widget, problem }) =>
    problem ? [[widget, problem] as const] : [],
  );
  if (broken.length === 0) return checked;
  try {
    const answer = await ask({ system: REPAIR_SYSTEM, request: repairRequest(prepared, broken) });
    const corrections = new Map(
      (Array.isArray(answer) ? answer : []).map((item) => [recordOf(item).id, recordOf(item)]),
    );
    return await inTurn(checked, (one) => {
      const correction = corrections.get(one.widget.id);
      return one.problem && correction
        ? check(corrected(one.widget, correction))
        : Promise.resolve(one);
    });
  } catch (error) {
    signal?.throwIfAborted();
    log.warn('Widget repair failed', { error: messageOf(error) });
    return checked;
  }
}

function corrected(
  widget: DashboardWidget,
  { dataSource, query }: Readonly<Record<string, unknown>>,
): DashboardWidget {
  const sqlQuery = plainText(recordOf(dataSource).sqlQuery).trim() || widget.dataSource.sqlQuery;
  return {
    ...widget,
    dataSource: { ...widget.dataSource, sqlQuery },
    query: normalizeQuery({ ...widget.query, ...recordOf(query) }),
  };
}

function working(checked: readonly Checked[]): DashboardWidget[] {
  const problems = checked.flatMap(({ problem }) => problem ?? []);
  if (problems.length > 0) {
    log.warn('Dropped widgets whose queries still fail', {
      widgets: problems.length,
      problems: problems.slice(0, 3),
    });
  }
  return checked.filter(({ problem }) => !problem).map(({ widget }) => widget);
}

/** One after the other: a database has more to do than this. */
async function inTurn<Item, Result>(
  items: readonly Item[],
  work: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];
  for (const item of items) results.push(await work(item));
  return results;
}

const titleKey = ({ title }: DashboardWidget) => title.trim().toLowerCase();

const lowerEdge = (widgets: readonly DashboardWidget[]): number =>
  Math.max(0, ...widgets.map(({ layout }) => layout.y + layout.h));

const listsRecords = ({ type, query }: DashboardWidget): boolean =>
  type === 'table' && query.metricFields.length === 0 && query.dimensionFields.length === 0;
