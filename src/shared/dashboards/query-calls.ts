import type { WidgetDataSource, WidgetQuery } from '#shared/dashboards/definition';
import type { WidgetQueryResult } from '#shared/dashboards/query-result';
import type { DataRecord } from '#shared/dashboards/record-value';

export type FieldType = 'string' | 'number' | 'boolean' | 'date' | 'object' | 'array';

/** A field that the records of a source have. */
export interface SchemaField {
  readonly key: string;
  readonly label: string;
  readonly dataType: FieldType;
  /** Of the first record that has the field. There is none as long as there are no records. */
  readonly sampleValue?: unknown;
}

/** A column of a table of Orvane's own, and the name that widgets know it by. */
export interface OwnColumn {
  readonly key: string;
  readonly column: string;
  readonly isFlag: boolean;
}

/** How an answer becomes records. */
export type RecordShaping = Pick<WidgetDataSource, 'jsonPath' | 'sheetColumns' | 'recordShape'>;

/** Where the records of a widget are, or what a source answered that holds them. */
export type SourceData =
  | {
      readonly kind: 'table';
      readonly filePath: string;
      readonly table: string;
      readonly columns: readonly OwnColumn[];
      /** Records that were read later than this are as new as the widget needs them. */
      readonly askedAt: number;
    }
  | { readonly kind: 'records'; readonly records: readonly DataRecord[] }
  | { readonly kind: 'answer'; readonly answer: unknown; readonly shaping: RecordShaping }
  | {
      readonly kind: 'json';
      readonly json: string;
      /** What to say when the text is no JSON. */
      readonly invalid: string;
      readonly shaping: RecordShaping;
    };

interface QueryInput {
  readonly data: SourceData;
  readonly query: WidgetQuery;
  readonly widgetType: string;
}

/** What the thread that computes widgets does. */
export interface DashboardCalls {
  query: { input: QueryInput; result: WidgetQueryResult };
  /** Tells of a query that waits for its turn: what it needs can be read together with the rest. */
  expect: { input: QueryInput; result: void };
  /** The fields of the first records. */
  describe: {
    input: { readonly data: SourceData };
    result: readonly SchemaField[];
  };
}
