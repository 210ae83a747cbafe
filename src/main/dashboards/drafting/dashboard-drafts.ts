/*
 * Turns what a user asks for into a dashboard by way of a model: questions to ask first, a new
 * dashboard, or a changed one. A new one takes one of two paths after the model has answered: over
 * a prepared database its widgets are grounded there and completed from the schema, otherwise just
 * the SQL statements in it are tried and mended. A change is merged into the dashboard at hand
 * before its new statements are tried. An answer that cannot be used is an UnusableAnswerError,
 * which is turned into a message for the user or made up for, while other errors pass through.
 */
import type { DashboardDefinition } from '#shared/dashboards/definition';
import { newDashboardId } from '#shared/dashboards/new-dashboard';
import { normalizeDashboard } from '#shared/dashboards/normalize-dashboard';
import { messageOf } from '#shared/errors';
import {
  type ClarifyQuestion,
  normalizeClarifyQuestions,
} from '#shared/workflow/drafting/clarify-questions';
import { recordOf } from '#shared/workflow/json-value';

import { CLARIFY_QUESTIONS_JSON_SCHEMA } from '../../apps/drafting/answer-schemas';
import { type AskModel, modelFor, UnusableAnswerError } from '../../apps/drafting/ask-model';
import { createLogger } from '../../core/logger';
import type { DraftRequest, DraftWait } from '../../workflows/drafting/draft-request';
import { formatAnswers } from '../../workflows/drafting/generate-workflow';
import { DASHBOARD_JSON_SCHEMA } from './answer-schema';
import { groundSqlWidgets } from './ground-widgets';
import { databasesOf, withMendedStatements } from './mend-statements';
import {
  type DataChoice,
  prepareDashboardData,
  type PreparedData,
  titleFor,
} from './prepared-data';
import {
  CLARIFY_SYSTEM,
  generateRequest,
  generateSystem,
  refineRequest,
  refineSystem,
} from './prompts';
import { readRefined, withOwnWidgetIds } from './read-refined';
import { withoutHeaders } from './request-headers';

const log = createLogger('dashboard-service');

interface GenerateRequest extends DraftRequest {
  /** The user's, by the ids of the questions. */
  readonly answers?: Readonly<Record<string, string>> | undefined;
  /**
   * Orvane's own records when left out.
   */
  readonly data?: DataChoice | undefined;
}

interface RefineRequest extends Omit<DraftRequest, 'prompt'> {
  readonly dashboard: Partial<DashboardDefinition>;
  readonly instruction: string;
}

/** Has a model write and change dashboards. None of them is stored. */
export const dashboardDrafts = {
  /** What a model must still know. Nothing when it cannot be asked. */
  async clarify(
    { prompt, ...agent }: DraftRequest,
    wait: DraftWait = {},
  ): Promise<{ readonly questions: readonly ClarifyQuestion[] }> {
    const request = prompt.trim();
    if (!request) throw new Error('Please enter a description for the dashboard.');
    try {
      const schema = CLARIFY_QUESTIONS_JSON_SCHEMA;
      // Choosing the model happens inside the try as well, so a provider that does not exist leads
      // to no questions instead of an error.
      const answer = await modelFor(agent, wait)({ system: CLARIFY_SYSTEM, request, schema });
      return { questions: normalizeClarifyQuestions(answer) };
    } catch (error) {
      // A request that the user cancelled must end here. Without this it would look like a model
      // that has nothing to ask, and the caller would go on to generate.
      wait.signal?.throwIfAborted();
      log.warn('AI clarification failed, continuing directly', { error: messageOf(error) });
      return { questions: [] };
    }
  },

  /** Over a database, every widget of the answer has been tried there. */
  async generate(
    { prompt: written, answers, data = { mode: 'orvane' }, ...agent }: GenerateRequest,
    wait: DraftWait = {},
  ): Promise<DashboardDefinition> {
    const prompt = written.trim();
    if (!prompt) throw new Error('Please describe the dashboard you want to create.');
    const ask = modelFor(agent, wait);
    // Comes before the model is asked, because the system prompt is built from the tables found
    // here.
    const prepared = await prepareDashboardData(data, { prompt, ...agent }, wait);
    const request = generateRequest(prompt, formatAnswers(answers));
    const draft = await askForDashboard(ask, request, prepared);
    // The order of the keys decides who wins: the title made from the prompt gives way to a name
    // from the model, while the new id and the widgets with their own ids replace whatever the
    // model wrote.
    const dashboard = normalizeDashboard({
      name: titleFor(prompt),
      ...recordOf(draft),
      id: newDashboardId(),
      widgets: withOwnWidgetIds(recordOf(draft).widgets),
    });
    // May start with no widgets at all, since the schema can supply them. The check for an empty
    // dashboard below therefore concerns Orvane's own records alone.
    if (prepared) return groundSqlWidgets(dashboard, prepared, ask, wait.signal);
    if (dashboard.widgets.length > 0) return withMendedStatements(dashboard, ask, wait);
    log.warn('Dashboard generation produced no widgets', { prompt: prompt.slice(0, 120) });
    throw new Error(
      'The agent produced a dashboard with no widgets. Try describing the metrics you want, or use a stronger model.',
    );
  },

  /** What the model leaves out of the dashboard and of its widgets stays as it is. */
  async refine(
    { dashboard: given, instruction, ...agent }: RefineRequest,
    wait: DraftWait = {},
  ): Promise<DashboardDefinition> {
    const dashboard = normalizeDashboard(given);
    if (!instruction.trim()) return dashboard;
    // The model gets a copy without request headers, but its answer is read against the full
    // dashboard, from which headers can be restored.
    const request = refineRequest(withoutHeaders(dashboard), instruction);
    const ask = modelFor(agent, wait);
    const databases = await databasesOf(dashboard, wait.signal);
    // Own records count as read when no database could be described, or when at least one widget
    // uses them beside a database.
    const readsOwn =
      databases.length === 0 ||
      dashboard.widgets.some(({ dataSource }) => dataSource.sourceType === 'internal');
    try {
      const answer = await ask({ system: refineSystem(databases, readsOwn), request });
      const refined = readRefined(answer, dashboard);
      // An answer without widgets is accepted only for a dashboard that had none before. Otherwise
      // it would wipe out the user's work.
      if (refined.widgets.length > 0 || dashboard.widgets.length === 0) {
        // The await matters: without it, a rejection from the mending would skip the catch below.
        return await withMendedStatements(refined, ask, { before: dashboard, databases, ...wait });
      }
      // Lands in the catch right below, so it ends in the same message as an answer that could not
      // be read.
      throw new UnusableAnswerError('All widgets are missing.');
    } catch (error) {
      if (!(error instanceof UnusableAnswerError)) throw error;
      log.warn('Dashboard refinement returned unusable JSON', { error: error.message });
      throw new Error(
        'The agent did not return a usable dashboard. Your dashboard was left unchanged.',
        { cause: error },
      );
    }
  },
};

/** Nothing when the answer is of no use but the schema of the database can make up for it. */
async function askForDashboard(
  ask: AskModel,
  request: string,
  prepared: PreparedData | undefined,
): Promise<unknown> {
  try {
    return await ask({ system: generateSystem(prepared), request, schema: DASHBOARD_JSON_SCHEMA });
  } catch (error) {
    if (!(error instanceof UnusableAnswerError)) throw error;
    log.warn('Dashboard generation returned unusable JSON', { error: error.message });
    // The caller then builds on an empty record: the title comes from the prompt and the widgets
    // from the schema.
    if (prepared) return undefined;
    throw new Error(
      'The agent did not return a usable dashboard. Try again, or use a stronger model.',
      { cause: error },
    );
  }
}
