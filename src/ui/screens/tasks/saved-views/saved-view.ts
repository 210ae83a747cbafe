import { parseLocalDate } from '../../../kit/date/calendar';
import { ALL } from '../../../kit/collection/filters';
import { type TaskFilters, knownStatus, knownType } from '../list/task-filters';

/** A named set of filters. */
export interface SavedView {
  readonly id: string;
  /** No two views share one, whatever their case. */
  readonly name: string;
  readonly filters: TaskFilters;
  readonly createdAt: string;
  readonly updatedAt: string;
}

export const MOST_VIEWS = 20;
export const LONGEST_NAME = 60;
const LONGEST_ID = 100;
const LONGEST_TIME = 40;
const LONGEST_TEXT = 500;

/** The views in what was stored. Whatever is no view is left out. */
export function parseViews(stored: unknown): SavedView[] {
  const views: SavedView[] = [];
  for (const element of Array.isArray(stored) ? stored : []) {
    if (views.length === MOST_VIEWS) break;
    const view = parseView(element);
    if (view && !views.some((known) => known.id === view.id || isSameName(known, view.name))) {
      views.push(view);
    }
  }
  return views;
}

/** The name as it is kept. It fails with a sentence for the user. */
export function checkedName(name: string, others: readonly SavedView[]): string {
  const trimmed = name.trim();
  if (!trimmed) throw new Error('Enter a name for this task view.');
  if (trimmed.length > LONGEST_NAME) {
    throw new Error(`A name has at most ${LONGEST_NAME} characters.`);
  }
  if (others.some((view) => isSameName(view, trimmed))) {
    throw new Error(`There is a task view named "${trimmed}" already.`);
  }
  return trimmed;
}

/** Filters that the list can show, whatever was stored. */
export function normalisedFilters(stored: unknown): TaskFilters {
  const { search, status, type, project, fromDate, toDate } = Object(stored);
  return {
    search: textIn(search, LONGEST_TEXT),
    status: knownStatus(status) ?? ALL,
    type: knownType(type) ?? ALL,
    project: textIn(project, LONGEST_TEXT) || ALL,
    fromDate: dayIn(fromDate),
    toDate: dayIn(toDate),
  };
}

function parseView(element: unknown): SavedView | undefined {
  const stored = Object(element);
  const view = {
    id: textIn(stored.id, LONGEST_ID),
    name: textIn(stored.name, LONGEST_NAME).trim(),
    filters: normalisedFilters(stored.filters),
    createdAt: textIn(stored.createdAt, LONGEST_TIME),
    updatedAt: textIn(stored.updatedAt, LONGEST_TIME),
  };
  const isDated = [view.createdAt, view.updatedAt].every((time) => !Number.isNaN(Date.parse(time)));
  return view.id && view.name && isDated ? view : undefined;
}

const isSameName = (view: SavedView, name: string) =>
  view.name.toLocaleLowerCase() === name.toLocaleLowerCase();

/** A text that is too long counts as none. */
const textIn = (value: unknown, longest: number) =>
  typeof value === 'string' && value.length <= longest ? value : '';

const dayIn = (value: unknown) => (typeof value === 'string' && parseLocalDate(value) ? value : '');
