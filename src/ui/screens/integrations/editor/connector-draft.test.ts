/*
 * Checks the plain functions behind the connector editor: building a save request from a draft and
 * a typed credential, giving imported endpoints unused ids, and parsing the OAuth form. No
 * component or service is set up; the cases pass in values and look at the result or the thrown
 * message.
 */
import {
  type TypedCredential,
  NO_CREDENTIAL,
  blankDraft,
  requestOf,
  withFreshIds,
} from './connector-draft';
import { EMPTY_OAUTH_FORM, oauthConfigOf } from './oauth-form';

describe('requestOf', () => {
  const draft = { ...blankDraft('Sales'), name: 'Shop' };
  const send = (authType: 'basic' | 'bearer', typed: Partial<TypedCredential>, hasStored = false) =>
    requestOf({ ...draft, authType }, 'A', { ...NO_CREDENTIAL, ...typed }, hasStored);

  // Only the username is trimmed, so ' ada ' with ' p:1' gives 'ada: p:1'. Two blanks over a
  // stored login send '', which keeps it, and a bearer token ignores a username left over from
  // another kind.
  it.each([
    ['basic', { username: ' ada ', password: ' p:1' }, false, 'ada: p:1'],
    ['basic', {}, true, ''],
    ['bearer', { value: 't0ken', username: 'left over' }, true, 't0ken'],
  ] as const)('sends a %s credential as it was typed (%#)', (type, typed, hasStored, expected) => {
    expect(send(type, typed, hasStored)).toMatchObject({ id: 'A', authValue: expected });
  });

  it.each([
    [{ password: 'p' }, true, 'Enter both the username and the password'],
    [{ username: 'ada' }, true, 'Enter both the username and the password'],
    [{ password: 'p' }, false, 'Enter the Basic Auth username.'],
    [{ username: 'ada' }, false, 'Enter the Basic Auth password.'],
  ])('refuses half of a login (%#)', (typed, hasStored, message) => {
    expect(() => send('basic', typed, hasStored)).toThrow(message);
  });

  it('removes a stored credential, whatever the kind of sign-in', () => {
    expect(send('basic', { removeStored: true }, true)).toMatchObject({
      clearCredential: true,
      authValue: '',
    });
  });
});

it('gives imported endpoints ids that no other endpoint has', () => {
  const endpoint = (id: string) => ({ id, name: id, method: 'GET', path: '/' }) as const;
  // 'list' is taken and becomes 'endpoint-2', the first 'get' is free and stays, and the second
  // becomes 'endpoint-4'. With 'list' itself that makes four distinct ids.
  const added = withFreshIds(['list', 'get', 'get'].map(endpoint), [{ id: 'list' }]);
  const ids = added.map(({ id }) => id);
  expect(new Set(['list', ...ids]).size).toBe(4);
  expect(ids[1]).toBe('get');
});

it('reads scopes and parameters as people write them', () => {
  // Only the first '=' splits a line, so 'q=a=b' keeps 'a=b'. Lines with no key or no '=' are
  // dropped.
  const config = oauthConfigOf({
    ...EMPTY_OAUTH_FORM,
    scopes: 'read write,read\nadmin ',
    extraParams: 'prompt=consent\n=x\naccess_type\nhd = example\nq=a=b',
  });
  expect(config.scopes).toEqual(['read', 'write', 'admin']);
  expect(config.extraAuthorizationParams).toEqual({ prompt: 'consent', hd: 'example', q: 'a=b' });
  expect(Object.keys(config)).not.toContain('clientSecret');
});
