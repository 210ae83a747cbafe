import { z } from 'zod';

/** A small view under a field, which shows the field's value in another way. */
export const widgetConfigSchema = z.object({
  /** One of `MICRO_WIDGET_TYPES`. Any other shows the heading alone. */
  type: z.string(),
  title: z.string().optional(),
  description: z.string().optional(),
  searchable: z.boolean().optional(),
  sortable: z.boolean().optional(),
  /** Rows of a table that are shown at once. */
  pageSize: z.number().optional(),
  tone: z.string().optional(),
  metricLabel: z.string().optional(),
  currentValue: z.number().optional(),
  unit: z.string().optional(),
  historyPoints: z.array(z.number()).optional(),
  /** Calculated over the values of the form. */
  expression: z.string().optional(),
  format: z.string().optional(),
  currencySymbol: z.string().optional(),
});

export const MICRO_WIDGET_TYPES = [
  'json-viewer',
  'table-preview',
  'kpi-sparkline',
  'badge-status',
  'custom-eval',
] as const;

export type MicroWidgetConfig = z.infer<typeof widgetConfigSchema>;
