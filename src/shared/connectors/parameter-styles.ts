import type { ApiParameterStyle } from '#shared/records/api-endpoint';

export type ApiParameterLocation = 'path' | 'query' | 'header' | 'cookie';

/** How lists and objects can be written, by the place in the request. */
const STYLES: Readonly<Record<ApiParameterLocation, readonly ApiParameterStyle[]>> = {
  path: ['simple', 'label', 'matrix'],
  query: ['form', 'spaceDelimited', 'pipeDelimited', 'tabDelimited', 'deepObject'],
  header: ['simple'],
  cookie: ['form'],
};

export function isApiParameterStyleForLocation(
  style: unknown,
  location: ApiParameterLocation,
): style is ApiParameterStyle {
  return STYLES[location].some((allowed) => allowed === style);
}
