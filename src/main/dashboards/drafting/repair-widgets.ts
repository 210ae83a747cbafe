/*
 * Finds widgets whose statements fail and gives the model one chance to correct them.
 * repairWidgets checks all widgets, sends the broken ones with their errors, merges each
 * correction into its widget and checks that one again. The result keeps the order and number of
 * the widgets, each with the problem that remains, if any.
 */
import type { DashboardDefinition, DashboardWidget } from '#shared/dashboards/definition';
import { normalizeQuery } from '#shared/dashboards/normalize-dashboard';
import { messageOf } from '#shared/errors';
import { plainText, recordOf } from '#shared/workflow/json-value';

import type { AskModel } from '../../apps/drafting/ask-model';
import { createLogger } from '../../core/logger';
import { type ReadableData, REPAIR_SYSTEM, repairRequest } from './prompts';
import { hasData } from './sql-source';
import { type WidgetProblem, widgetProblem } from './widget-problem';

const log = createLogger('dashboard-data-generation');

export interface CheckedWidget {
  readonly widget: DashboardWidget;
  /**
   * Undefined for a widget that passed and also for one that reads no data.
   */
  readonly problem?: WidgetProblem | undefined;
}

/** Tries the statements of a dashboard's widgets, one after the other: a database has more to do. */
export const checkWidgets = (
  widgets: readonly DashboardWidget[],
  dashboard: DashboardDefinition,
  signal?: AbortSignal,
): Promise<CheckedWidget[]> =>
  inTurn(widgets, async (widget) => ({
    widget,
    problem: hasData(widget) ? await widgetProblem(widget, dashboard, signal) : undefined,
  }));

/** Tries the widgets, and has the model mend once what fails. */
export async function repairWidgets(
  widgets: readonly DashboardWidget[],
  dashboard: DashboardDefinition,
  data: ReadableData,
  ask: AskModel,
  signal?: AbortSignal,
): Promise<readonly CheckedWidget[]> {
  const checked = await checkWidgets(widgets, dashboard, signal);
  const broken = checked.flatMap(({ widget, problem }) =>
    problem ? [[widget, problem.text] as const] : [],
  );
  if (broken.length === 0) return checked;
  try {
    const answer = await ask({ system: REPAIR_SYSTEM, request: repairRequest(data, broken) });
    // An answer that is no array leaves the map empty, and every widget stays as it was. Of two
    // corrections with the same id, the later one counts.
    const corrections = new Map(
      (Array.isArray(answer) ? answer : []).map((item) => [recordOf(item).id, recordOf(item)]),
    );
    return await inTurn(checked, async (one) => {
      const correction = one.problem && corrections.get(one.widget.id);
      if (!correction) return one;
      const [mended = one] = await checkWidgets(
        [corrected(one.widget, correction)],
        dashboard,
        signal,
      );
      // A partial problem still shows something, so its correction must be free of problems to be
      // taken. A widget that failed outright takes the corrected form even if that fails too.
      const isWorse = one.problem?.isPartial && mended.problem;
      return isWorse ? one : mended;
    });
  } catch (error) {
    // An abort has to reach the caller. After any other failure the result of the first check
    // still stands.
    signal?.throwIfAborted();
    log.warn('Widget repair failed', { error: messageOf(error) });
    return checked;
  }
}

/**
 * Takes only the statement and the query from the model, so a correction cannot move a widget to
 * another connector. A blank statement leaves the old one in place.
 */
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

/**
 * Starts an item only when the one before is done. A rejection ends the loop, and the remaining
 * items are not tried.
 */
export async function inTurn<Item, Result>(
  items: readonly Item[],
  work: (item: Item) => Promise<Result>,
): Promise<Result[]> {
  const results: Result[] = [];
  for (const item of items) results.push(await work(item));
  return results;
}
