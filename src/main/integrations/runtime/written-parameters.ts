/*
 * Writes parameter values as text in the styles known from OpenAPI. Values pass through wireScalar
 * and the members of objects through membersOf, so nested data becomes JSON and null members
 * vanish everywhere. Path text comes back percent-encoded, while query pairs, cookie pairs and
 * header text come back raw, and encoding them is left to the caller.
 */
import type { ParameterBinding } from '#shared/connectors/endpoint-tools';
import { plainText } from '#shared/workflow/json-value';

/** How lists and objects are written into a request, by the style of their parameter. */

export type WrittenParameter = Pick<ParameterBinding, 'name' | 'style' | 'explode'>;
type Pairs = (readonly [name: string, value: string])[];

/** One value as text: lists and objects as JSON. */
export const wireScalar = (value: unknown): string =>
  typeof value === 'object' && value !== null ? JSON.stringify(value) : plainText(value);

/** The members that have a value. */
export const membersOf = (value: object): Pairs =>
  Object.entries(value)
    .filter(([, member]) => member != null)
    .map(([name, member]) => [name, wireScalar(member)]);

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

/** The encoded text that takes the place of a variable in a path. */
export function serializePathParameter(
  { name, style = 'simple', explode = false }: WrittenParameter,
  value: unknown,
): string {
  const ownName = encodeURIComponent(name);
  const isMatrix = style === 'matrix';
  const text = pathText(value, explode, isMatrix ? ownName : undefined);
  if (style === 'label') return `.${text}`;
  // Exploded matrix items bring their own prefix, as in ";id=3;id=4", and get no second one.
  // Otherwise the text cannot start with ";", which encodeURIComponent writes as %3B. An empty
  // list gives ";id=".
  return isMatrix && !text.startsWith(';') ? `;${ownName}=${text}` : text;
}

function pathText(value: unknown, explode: boolean, matrixName: string | undefined): string {
  const asMatrix = explode && matrixName !== undefined;
  if (Array.isArray(value)) {
    const items = value.map((item) => encodeURIComponent(wireScalar(item)));
    return asMatrix ? items.map((item) => `;${matrixName}=${item}`).join('') : items.join(',');
  }
  if (!isObject(value)) return encodeURIComponent(wireScalar(value));
  // Encoding before joining keeps separators apart from content: { a: 'x,y' } gives "a,x%2Cy".
  const members = membersOf(value).map((member) => member.map(encodeURIComponent));
  if (asMatrix) return members.map((member) => `;${member.join('=')}`).join('');
  return members.map((member) => member.join(explode ? '=' : ',')).join(',');
}

const SEPARATORS: Readonly<Record<string, string>> = {
  spaceDelimited: ' ',
  pipeDelimited: '|',
  tabDelimited: '\t',
};

/** What a parameter adds to the query. */
export function queryPairs(
  { name, style = 'form', explode = style === 'form' }: WrittenParameter,
  value: unknown,
): Pairs {
  // Lists count as objects here, so their indexes become members: id[0]=3.
  if (style === 'deepObject' && isObject(value)) {
    return membersOf(value).map(([member, text]) => [`${name}[${member}]`, text]);
  }
  // Styles other than form are not exploded. One without an entry in SEPARATORS passes undefined,
  // which brings in the default comma.
  return formPairs(name, value, explode && style === 'form', SEPARATORS[style]);
}

/** Cookies are written like a form. */
export const cookiePairs = ({ name, explode = true }: WrittenParameter, value: unknown): Pairs =>
  formPairs(name, value, explode);

function formPairs(name: string, value: unknown, explode: boolean, separator = ','): Pairs {
  if (Array.isArray(value)) {
    const items = value.map(wireScalar);
    return explode ? items.map((item) => [name, item]) : [[name, items.join(separator)]];
  }
  if (!isObject(value)) return [[name, wireScalar(value)]];
  // Exploded members stand under their own names, and the parameter's name is lost: role=admin
  // instead of id=role,admin. Objects are joined by commas whatever the separator.
  return explode ? membersOf(value) : [[name, membersOf(value).flat().join(',')]];
}

/**
 * explode matters only for objects: { a: 1, b: 2 } gives "a,1,b,2", or "a=1,b=2" when exploded.
 */
export function headerParameterValue({ explode = false }: WrittenParameter, value: unknown) {
  if (Array.isArray(value)) return value.map(wireScalar).join(',');
  if (!isObject(value)) return wireScalar(value);
  return membersOf(value)
    .map((member) => member.join(explode ? '=' : ','))
    .join(',');
}
