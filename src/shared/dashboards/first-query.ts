/*
 * Guesses a starting query for a new widget from the fields of its data source. Each proposal
 * receives the fields in source order and looks only at their keys, their types and, for years, a
 * sample value. The first number field that can be added up or averaged becomes the metric, and
 * the first text or date field the grouping. Where a source has no such field, the helpers fall
 * back step by step, down to a count of records or to no grouping. The functions share no state
 * and can be called in any order.
 */
import type { DimensionField, MetricField, WidgetQuery } from '#shared/dashboards/definition';
import type { FieldType, SchemaField } from '#shared/dashboards/query-calls';
import { isBlank, valueText } from '#shared/dashboards/record-value';
import { wordsInName } from '#shared/text/words';

/** What a new widget groups by and computes. */
export type FirstQuery = Pick<WidgetQuery, 'dimensionFields' | 'metricFields'>;

/** Proposes it for the fields of a source. */
export type ProposeQuery = (fields: readonly SchemaField[]) => FirstQuery;

const keysOf = (fields: readonly SchemaField[], type: FieldType): string[] =>
  fields.filter(({ dataType }) => dataType === type).map(({ key }) => key);

/** Nobody wants to know the sum of ids, status codes, phone numbers or places on a map. */
const NO_AMOUNT =
  /(?:^| )(?:(?:id|(?:zip|post)?code|zip|plz|lat|latitude|lng|lon|longitude|(?:tele)?phone(?: number)?|fax)$|postal )/;
/**
 * Matched against whole words, so "error rate" is a share and "generated" is not.
 */
const SHARE = /(?:^| )(?:percent(?:age)?|pct|rate|ratio|score|utili[sz]ation|sla|cpu)s?(?: |$)/;
const AVERAGED = /(?:^| )(?:price|rating|age|average|avg|mean|median|temperature)s?(?: |$)/;

/** "unitPrice" and "unit_price" as "unit price". */
const wordsOf = (key: string) => [...wordsInName(key)].join(' ');

/**
 * The source order is kept, and that matters: callers take the first amount, or the second, as the
 * more important one.
 */
const amountsOf = (fields: readonly SchemaField[]): string[] =>
  fields
    .filter(
      ({ key, dataType, sampleValue }) =>
        dataType === 'number' && !NO_AMOUNT.test(wordsOf(key)) && !isYear(key, sampleValue),
    )
    .map(({ key }) => key);

/** Sales of the last year are an amount. */
const isYear = (key: string, sample: unknown) =>
  /(?:^| )year$/.test(wordsOf(key)) &&
  (isBlank(sample) || /^(?:1[5-9]|2[01])\d\d$/.test(valueText(sample)));

/** Together, prices and rates mean nothing. */
function summary(field: string): MetricField {
  const words = wordsOf(field);
  // The word "total" wins over the others: "unit price" is averaged, but "total price" is summed.
  const isAveraged =
    !/(?:^| )total(?: |$)/.test(words) && (SHARE.test(words) || AVERAGED.test(words));
  return { field, aggregation: isAveraged ? 'avg' : 'sum' };
}

/**
 * A count takes the number of records and not the values of the field, so any key will do, and
 * "id" stands in when there are no fields.
 */
const countOf = ([first]: readonly SchemaField[]): MetricField => ({
  field: first?.key ?? 'id',
  aggregation: 'count',
  alias: 'Count',
});

/** Without an amount, there is still the number of records. */
function total(fields: readonly SchemaField[]): MetricField {
  const [field] = amountsOf(fields);
  return field ? summary(field) : countOf(fields);
}

const byDay = (fields: readonly SchemaField[]): DimensionField[] =>
  keysOf(fields, 'date')
    .slice(0, 1)
    .map((field) => ({ field, dateBucket: 'day' }));

/**
 * Falls back to days when there is no text field. The result is empty when there is no date
 * either.
 */
function category(fields: readonly SchemaField[]): DimensionField[] {
  const [field] = keysOf(fields, 'string');
  return field ? [{ field }] : byDay(fields);
}

/**
 * The reverse order of category: days come first and text second. The two cannot call each other
 * endlessly, as category goes back to byDay and not to this function.
 */
function time(fields: readonly SchemaField[]): DimensionField[] {
  const days = byDay(fields);
  return days.length > 0 ? days : category(fields);
}

export const noQuery: ProposeQuery = () => ({ dimensionFields: [], metricFields: [] });

export const oneValue: ProposeQuery = (fields) => ({
  dimensionFields: [],
  metricFields: [total(fields)],
});

/** A dial is made for what has an end, such as a share. */
export const oneShare: ProposeQuery = (fields) => {
  const share = amountsOf(fields).find((key) => SHARE.test(wordsOf(key)));
  return share ? { dimensionFields: [], metricFields: [summary(share)] } : oneValue(fields);
};

export const severalValues: ProposeQuery = (fields) => {
  const amounts = amountsOf(fields).slice(0, 4);
  return {
    dimensionFields: [],
    metricFields: amounts.length > 0 ? amounts.map(summary) : [countOf(fields)],
  };
};

export const byCategory: ProposeQuery = (fields) => ({
  dimensionFields: category(fields),
  metricFields: [total(fields)],
});

export const overTime: ProposeQuery = (fields) => ({
  dimensionFields: time(fields),
  metricFields: [total(fields)],
});

export const twoAxesOverTime: ProposeQuery = (fields) => {
  // The first amount goes to the left axis through total, so only the second is needed here. With
  // a single amount, the right axis counts the records.
  const [, second] = amountsOf(fields);
  return {
    dimensionFields: time(fields),
    metricFields: [
      { ...total(fields), axis: 'left' },
      second
        ? { field: second, aggregation: 'avg', axis: 'right' }
        : { ...countOf(fields), axis: 'right' },
    ],
  };
};

export const crossed: ProposeQuery = (fields) => ({
  dimensionFields: crossing(fields),
  metricFields: [total(fields)],
});

function crossing(fields: readonly SchemaField[]): DimensionField[] {
  const [date] = keysOf(fields, 'date');
  const [first, second] = keysOf(fields, 'string');
  const hours: DimensionField[] = date
    ? [{ field: date, dateBucket: 'hour_of_day', alias: 'hour' }]
    : [];
  // The order of these cases is the order of preference: hours against a text, then two texts,
  // then hours against weekdays.
  if (date && first) return [...hours, { field: first }];
  if (first && second) return [{ field: first }, { field: second }];
  // Both dimensions read the same date field, so their aliases are what tells them apart.
  if (date) return [...hours, { field: date, dateBucket: 'day_of_week', alias: 'weekday' }];
  // Here there is no date and at most one text field, so the result has one dimension or none.
  return category(fields);
}
