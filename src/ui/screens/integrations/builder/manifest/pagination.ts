/*
 * Converts the pagination of an operation to form fields and back. Going in, paginationToForm
 * turns each known field into text and checks nothing. Coming back, buildPagination trims, checks
 * and fills in defaults, and throws a message for the user at the first field that does not fit.
 * dataPath and wholeNumber do the checks on single fields.
 */
import type { ConnectorOperation } from '#shared/connectors/manifest/manifest-fields';
import { isRecord, plainText } from '#shared/workflow/json-value';

import { isDataPath } from './field-rules';

/** How an API pages its lists, as typed. */
export interface PaginationForm {
  readonly type: 'page' | 'cursor';
  readonly parameter: string;
  readonly start: string;
  readonly pageSizeParameter: string;
  readonly pageSize: string;
  readonly cursorPath: string;
  readonly itemsPath: string;
  readonly maxPages: string;
  readonly maxItems: string;
}

export const BLANK_PAGINATION: PaginationForm = {
  type: 'page',
  parameter: '',
  start: '',
  pageSizeParameter: '',
  pageSize: '',
  cursorPath: '',
  itemsPath: '',
  maxPages: '',
  maxItems: '',
};

export function paginationToForm(pagination: unknown): PaginationForm | null {
  if (!isRecord(pagination)) return null;
  // The keys come from BLANK_PAGINATION, so a field of the manifest that the form does not know is
  // not carried over. type is set again after the spread, because the copied text could be
  // anything.
  const written = Object.keys(BLANK_PAGINATION).map((key) => [key, plainText(pagination[key])]);
  return {
    ...BLANK_PAGINATION,
    ...Object.fromEntries(written),
    type: pagination['type'] === 'cursor' ? 'cursor' : 'page',
  };
}

export function buildPagination(
  form: PaginationForm,
  method: string,
): NonNullable<ConnectorOperation['pagination']> {
  if (method !== 'GET') throw new Error('Pagination applies only to actions that read data (GET).');
  const parameter = form.parameter.trim();
  if (!parameter) throw new Error('Name the request parameter that carries the page or cursor.');
  // A blank path gives '', which is falsy, so the spread below leaves itemsPath out. Only a path
  // that was typed is checked.
  const itemsPath = form.itemsPath.trim() && dataPath(form.itemsPath, 'The path to the items');
  const shared = {
    parameter,
    ...(itemsPath && { itemsPath }),
    maxPages: wholeNumber(form.maxPages, 'Maximum pages', 1, 50, 20),
    maxItems: wholeNumber(form.maxItems, 'Maximum items', 1, 10_000, 10_000),
  };
  // A cursor has no first page or page size, so whatever was typed in those fields is ignored and
  // not checked.
  if (form.type === 'cursor') {
    const cursorPath = dataPath(form.cursorPath, 'The path to the next cursor');
    return { type: 'cursor', cursorPath, ...shared };
  }
  const pageSizeParameter = form.pageSizeParameter.trim();
  const hasSize = form.pageSize.trim() !== '';
  // True when exactly one of the two is filled in: a size of 50 without a parameter name is
  // refused, and so is a name without a size.
  if (hasSize !== (pageSizeParameter !== '')) {
    throw new Error('Set the page-size parameter and the page size together, or leave both blank.');
  }
  const start = wholeNumber(form.start, 'The first page number', 0, 1_000_000, 1);
  if (!hasSize) return { type: 'page', start, ...shared };
  const pageSize = wholeNumber(form.pageSize, 'Page size', 1, 1000, 1);
  return { type: 'page', start, pageSizeParameter, pageSize, ...shared };
}

function dataPath(written: string, label: string): string {
  const path = written.trim();
  if (isDataPath(path)) return path;
  throw new Error(`${label} has to name where it is in the response, such as "data.items".`);
}

function wholeNumber(
  written: string,
  label: string,
  least: number,
  most: number,
  usual: number,
): number {
  if (!written.trim()) return usual;
  // The pattern refuses "1e3", "-3" and "2.5", which Number would accept. NaN then fails both
  // comparisons and ends in the error, as does 51 where the most is 50.
  const number = /^\d+$/.test(written.trim()) ? Number(written) : NaN;
  if (number >= least && number <= most) return number;
  throw new Error(`${label} must be a whole number from ${least} to ${most.toLocaleString('en')}.`);
}
