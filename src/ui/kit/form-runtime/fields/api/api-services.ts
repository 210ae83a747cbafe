import { isRecord, plainText, recordOf } from '#shared/workflow/json-value';

import { localIsoDate } from '../../../date/calendar';
import { rowsOf } from '../../field-control';

/** One API, as architects list it. */
export interface ApiFieldEntry {
  readonly date: string;
  readonly designer: string;
  readonly feature: string;
  /** Where it is described. */
  readonly swaggerSpec: string;
  readonly apiName: string;
  readonly changeType: string;
  readonly path: string;
  readonly method: string;
  readonly consumer: string;
  readonly provider: string;
  readonly requestHeaders: string;
  readonly request: string;
  readonly responseHeaders: string;
  readonly response: string;
  readonly usedCache: string;
  readonly cacheWrite: string;
  readonly roles: string;
  readonly logic: string;
}

export interface ApiFieldService {
  readonly name: string;
  readonly apis: readonly ApiFieldEntry[];
}

export const API_METHODS = ['GET', 'POST', 'PUT', 'PATCH', 'DELETE'] as const;

export const newApiEntry = (
  provider: string,
  overrides: Partial<ApiFieldEntry> = {},
): ApiFieldEntry => ({
  date: localIsoDate(new Date()),
  designer: 'Solution Architect',
  feature: '',
  swaggerSpec: '',
  apiName: 'New API',
  changeType: 'NEW',
  path: '',
  method: 'GET',
  consumer: '',
  provider,
  requestHeaders: '',
  request: '',
  responseHeaders: '',
  response: '',
  usedCache: 'No',
  cacheWrite: 'No',
  roles: '',
  logic: '',
  ...overrides,
});

/** The value of a form may come from elsewhere: what it lacks is empty. */
export const servicesOf = (value: unknown): readonly ApiFieldService[] =>
  rowsOf(value).map((service) => {
    const { name, apis } = recordOf(service);
    return { ...recordOf(service), name: plainText(name), apis: rowsOf(apis).map(entryOf) };
  });

/** An entry that is whole stays the same object, and so does what is drawn of it. */
function entryOf(value: unknown): ApiFieldEntry {
  return isApiFieldEntry(value) ? value : textsOf(value);
}

const MEMBERS = Object.keys(newApiEntry('')) as (keyof ApiFieldEntry)[];

const isApiFieldEntry = (value: unknown): value is ApiFieldEntry =>
  isRecord(value) && MEMBERS.every((member) => typeof value[member] === 'string');

function textsOf(value: unknown): ApiFieldEntry {
  const record = recordOf(value);
  const texts = MEMBERS.map((member) => [member, plainText(record[member])]);
  return { ...newApiEntry(''), ...record, ...Object.fromEntries(texts) };
}

/** A copy with the entries at the end of the service of this name, in any case, or of a new one. */
export function withEntries(
  services: readonly ApiFieldService[],
  name: string,
  entries: readonly Partial<ApiFieldEntry>[],
): ApiFieldService[] {
  const wanted = name.toLowerCase();
  const added = entries.map((entry) => newApiEntry(name, entry));
  const index = services.findIndex((service) => service.name.toLowerCase() === wanted);
  const found = services[index];
  if (!found) return [...services, { name, apis: added }];
  return services.with(index, { ...found, apis: [...found.apis, ...added] });
}
