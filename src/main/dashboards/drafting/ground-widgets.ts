/*
 * Makes a drafted dashboard work on one prepared database. The widgets are bound to the
 * connection, tried and repaired, and those that still fail are dropped. If too few with data
 * remain, widgets made from the schema are added below them. Filter values are then matched to the
 * stored ones, a table of records is added if none is there, and the layout is computed last, over
 * the final set.
 */
import type { DashboardDefinition, DashboardWidget } from '#shared/dashboards/definition';

import type { AskModel } from '../../apps/drafting/ask-model';
import { createLogger } from '../../core/logger';
import { alignFilterValues } from './align-filter-values';
import type { PreparedData } from './prepared-data';
import { reflowLayout } from './reflow-layout';
import { type CheckedWidget, checkWidgets, inTurn, repairWidgets } from './repair-widgets';
import { RECORDS_WIDGET, schemaDashboardWidgets } from './schema-widgets';
import { hasData, sqlSourceOf } from './sql-source';

/** With fewer of them, a dashboard is completed from the schema. */
const FEWEST_WIDGETS = 4;
/** Below everything else. */
const LAST = 10_000;

const log = createLogger('dashboard-data-generation');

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
  // The connection is spread last, so it overrides any source that the model chose. Widgets
  // without data, such as text, pass unchanged.
  const drafted = dashboard.widgets.map((widget) =>
    hasData(widget)
      ? { ...widget, dataSource: { ...widget.dataSource, ...sqlSourceOf(connection) } }
      : widget,
  );
  const data = { engine: connection.engine, tables: prepared.tables };
  const widgets = working(await repairWidgets(drafted, dashboard, data, ask, signal));

  // Also what fails tells what the dashboard is about.
  const statements = drafted.map(({ dataSource }) => dataSource.sqlQuery ?? '');
  // Nothing runs yet. The function is called at most twice below and does its queries the first
  // time.
  const additions = schemaWidgets(prepared, statements, dashboard, signal);
  const sectionId = dashboard.sections[0]?.id;
  if (widgets.filter(hasData).length < FEWEST_WIDGETS) {
    // Titles are compared without case or outer spaces, so "Total Sales" from the model keeps
    // "Total sales" from being added a second time.
    const titles = new Set(widgets.map(titleKey));
    const missing = (await additions()).filter((widget) => !titles.has(titleKey(widget)));
    for (const widget of missing) {
      const { layout } = widget;
      // The lower edge is taken anew for each addition, so it includes those already pushed. With
      // an edge at 4, a widget with y 0 and height 2 lands at 4, and one with y 2 after it at 2 +
      // 6 = 8. The gaps do not matter, as the order is what the layout goes by.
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
  // A draft with enough widgets of its own may still lack a table of records, and so may one whose
  // schema table was skipped for its title.
  if (aligned.some(hasData) && !aligned.some(listsRecords)) {
    const records = (await additions()).find(({ id }) => id === RECORDS_WIDGET);
    if (records) aligned.push({ ...records, sectionId, layout: { ...records.layout, y: LAST } });
  }
  // Text widgets alone do not count, or the user would get a dashboard without any data.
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
  dashboard: DashboardDefinition,
  signal: AbortSignal | undefined,
): () => Promise<readonly DashboardWidget[]> {
  let made: readonly DashboardWidget[] | undefined;
  return async () => {
    if (made) return made;
    const widgets = await schemaDashboardWidgets(prepared, statements, signal);
    const checked = await checkWidgets(widgets, dashboard, signal);
    // Stricter than for the model's widgets: one that shows only a part is left out here too. The
    // result is kept, so the second use repeats no queries.
    return (made = checked.filter(({ problem }) => !problem).map(({ widget }) => widget));
  };
}

/** What shows only a part says so in the dashboard. */
function working(checked: readonly CheckedWidget[]): DashboardWidget[] {
  // A partial result counts as working, because its numbers are real though not complete.
  const fails = ({ problem }: CheckedWidget) => problem && !problem.isPartial;
  const problems = checked.filter(fails).map(({ problem }) => problem?.text);
  if (problems.length > 0) {
    log.warn('Dropped widgets whose queries still fail', {
      widgets: problems.length,
      problems: problems.slice(0, 3),
    });
  }
  return checked.filter((one) => !fails(one)).map(({ widget }) => widget);
}

const titleKey = ({ title }: DashboardWidget) => title.trim().toLowerCase();

/**
 * The 0 is the edge of an empty dashboard. Without it, Math.max would return -Infinity and spoil
 * the position of the first addition.
 */
const lowerEdge = (widgets: readonly DashboardWidget[]): number =>
  Math.max(0, ...widgets.map(({ layout }) => layout.y + layout.h));

/**
 * Without metrics and dimensions nothing is grouped, so the table shows plain rows.
 */
const listsRecords = ({ type, query }: DashboardWidget): boolean =>
  type === 'table' && query.metricFields.length === 0 && query.dimensionFields.length === 0;
