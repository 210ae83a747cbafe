import { csvCells, inCsv } from '#shared/templates/csv-cells';
import { inJson, jsonTemplate, type ValuePlace } from '#shared/templates/value-places';

/** Renders a document. In JSON and in tables, a value stays one value. Spreadsheets are written as CSV. */
export function renderAs(
  format: string,
  template: string,
  render: (template: string, place?: ValuePlace) => string,
): string {
  switch (format) {
    case 'json':
      return render(jsonTemplate(template), inJson());
    case 'csv':
    case 'xlsx':
      return csvCells(render(template, inCsv()));
    default:
      return render(template);
  }
}
