/*
 * Turns stored filters into drafts made of text for the dialog, judges the drafts, and turns them
 * back. draftOfFilter() is also the yardstick for edits: filtersOfDrafts() makes a draft of the
 * stored filter again and compares, so the same filter must give the same draft. Text can say less
 * than the stored value did, which is why unchanged filters, options and defaults are taken over
 * instead of being read from their text. faultOfFilters() belongs before filtersOfDrafts(), which
 * checks nothing itself.
 */
import type { GlobalFilter, WidgetDataSource } from '#shared/dashboards/definition';
import { isBlank, valueText } from '#shared/dashboards/record-value';
import { connectionIdFromConnector } from '#shared/steps/database/database-connector';

/** A filter as the dialog edits it: all as text. */
export interface FilterDraft {
  /**
   * Links the draft to its stored filter, so it has to stay while the key may change.
   */
  readonly id: string;
  readonly key: string;
  readonly label: string;
  readonly controlType: string;
  readonly placeholder: string;
  readonly defaultValue: string;
  readonly optionsFrom: 'list' | 'query';
  /** One to a line. */
  readonly optionsText: string;
  readonly connectionId: string;
  readonly optionsSql: string;
  readonly valueField: string;
  readonly labelField: string;
}

export const CONTROL_TYPES = [
  { value: 'select', label: 'Dropdown' },
  { value: 'multi_select', label: 'Multi-select' },
  { value: 'text_search', label: 'Search text' },
  { value: 'date_range', label: 'Date range (relative)' },
  { value: 'date', label: 'Date' },
  { value: 'number', label: 'Number' },
] as const;

export const hasOptions = ({ controlType }: Pick<FilterDraft, 'controlType'>): boolean =>
  controlType === 'select' || controlType === 'multi_select';

export const draftOfFilter = (filter: GlobalFilter): FilterDraft => {
  const { dataSource, optionValueField = '', optionLabelField = '' } = filter;
  const { connectionId = '', sqlQuery = '' } = dataSource ?? {};
  // A label column equal to the value column is shown as blank, and filterOfDraft() fills it in
  // again.
  return {
    id: filter.id,
    key: filter.key,
    label: filter.label,
    controlType: filter.controlType,
    placeholder: filter.placeholder ?? '',
    defaultValue: isBlank(filter.defaultValue) ? '' : valueText(filter.defaultValue),
    optionsFrom: dataSource ? 'query' : 'list',
    optionsText: filter.options.map(optionLine).join('\n'),
    connectionId: connectionIdFromConnector(connectionId) ?? connectionId,
    optionsSql: sqlQuery,
    valueField: optionValueField,
    labelField: optionLabelField === optionValueField ? '' : optionLabelField,
  };
};

export const newFilterDraft = (number: number): FilterDraft => ({
  ...draftOfFilter({
    id: `filter-${Date.now().toString(36)}`,
    key: `filter${number}`,
    label: `Filter ${number}`,
    controlType: 'select',
    options: [],
  }),
});

/** Why the filters cannot be used like this, or an empty text. */
export function faultOfFilters(drafts: readonly FilterDraft[]): string {
  const keys = drafts.map(({ key }) => key.trim());
  // An underscore may stand first too: status and _x1 pass, while 1st, my-key and a blank key do
  // not.
  if (!keys.every((key) => /^[a-z_]\w*$/i.test(key))) {
    return 'Every key must start with a letter and use only letters, digits and underscores.';
  }
  if (new Set(keys).size < keys.length) {
    return 'Two filters share a key — each needs its own.';
  }
  // Finds just the first faulty one, and passes over filters that do not use a query. Blanks
  // before SELECT or WITH are allowed; the word has to end there, so selection fails.
  const faulty = drafts.find(
    (draft) =>
      isQueried(draft) &&
      (!draft.connectionId ||
        !/^\s*(?:select|with)\b/i.test(draft.optionsSql) ||
        !draft.valueField.trim()),
  );
  return faulty
    ? `"${faulty.label || faulty.key}" needs a connection, a SELECT query and the column that holds the value.`
    : '';
}

/** The filters as they are stored. Whatever was not edited keeps its very value. */
export const filtersOfDrafts = (
  drafts: readonly FilterDraft[],
  known: readonly GlobalFilter[],
): GlobalFilter[] =>
  drafts.map((draft) => {
    const before = known.find(({ id }) => id === draft.id);
    // The texts are comparable because both drafts come from draftOfFilter(), and a spread with
    // changes keeps the order of the fields.
    const wasEdited = !before || JSON.stringify(draftOfFilter(before)) !== JSON.stringify(draft);
    return wasEdited ? filterOfDraft(draft, before) : before;
  });

function filterOfDraft(draft: FilterDraft, before: GlobalFilter | undefined): GlobalFilter {
  const key = draft.key.trim();
  const former = before && draftOfFilter(before);
  // For a new filter there is nothing former, so no field counts as the same.
  const isSame = (field: keyof FilterDraft) => former?.[field] === draft[field];
  const valueField = draft.valueField.trim();
  // Fields that the dialog does not know survive through before. The undefined values further down
  // are needed to clear what before would bring along.
  return {
    ...before,
    id: draft.id,
    key,
    label: draft.label.trim() || key,
    controlType: draft.controlType,
    placeholder: draft.placeholder || undefined,
    defaultValue: isSame('defaultValue')
      ? before?.defaultValue
      : draft.defaultValue.trim() || undefined,
    options: optionsOf(draft, isSame('optionsText') ? before?.options : undefined),
    ...(isQueried(draft)
      ? {
          dataSource: sourceOf(draft, before?.dataSource),
          optionValueField: valueField,
          optionLabelField: draft.labelField.trim() || valueField,
        }
      : { dataSource: undefined, optionValueField: undefined, optionLabelField: undefined }),
  };
}

const isQueried = (draft: FilterDraft) => hasOptions(draft) && draft.optionsFrom === 'query';

function optionsOf(
  draft: FilterDraft,
  unchanged: GlobalFilter['options'] | undefined,
): GlobalFilter['options'] {
  // The query supplies the options, so a list left from earlier is dropped.
  if (isQueried(draft)) return [];
  return (
    unchanged ??
    draft.optionsText
      .split('\n')
      .map((line) => line.trim())
      .filter(Boolean)
      .map((line) => {
        // The line "In progress = in_progress = x" gives In progress and in_progress; Done has no
        // second part and takes the label as its value.
        const [label = '', value = label] = line.split('=').map((part) => part.trim());
        return { label, value };
      })
  );
}

/**
 * The former source goes first: its other fields stay, while those named here are replaced.
 */
const sourceOf = (
  { connectionId, optionsSql }: FilterDraft,
  before: WidgetDataSource | undefined,
): WidgetDataSource => ({
  ...before,
  sourceType: 'sql',
  connectorId: connectionId,
  connectionId,
  operation: 'query',
  parameters: {},
  sqlQuery: optionsSql.trim(),
});

/**
 * Undoes optionsOf() for a plain option: Open with open gives "Open = open", Done with Done gives
 * just "Done".
 */
const optionLine = ({ label, value }: GlobalFilter['options'][number]) =>
  label === valueText(value) ? label : `${label} = ${valueText(value)}`;
