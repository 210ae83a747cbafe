/*
 * Tests the manifest forms through their public functions, with manifest text going in and coming
 * out. Small helpers each start from a form that would save, so a test names only the field it
 * changes. The first test builds a whole manifest from the starter text and lets the schema judge
 * it. The others cover what a save must leave alone, what it must drop, and the sentence for each
 * refusal. The last finds an entry again in a list that has changed.
 */
import { connectorManifestSchema } from '#shared/connectors/manifest/connector-manifest';
import { listing, minimalManifest } from '#shared/connectors/manifest/manifest.fixture';
import { recordOf } from '#shared/workflow/json-value';

import { actionToForm, applyActionForm } from './action';
import { advisoryToForm, applyAdvisoryForm } from './advisory';
import { applyWebhookForm, webhookToForm } from './event-trigger';
import { applyIdentityForm, identityToForm } from './identity';
import { STARTER_MANIFEST, parseManifest, placeOf, withoutEntry } from './manifest-text';
import { BLANK_PAGINATION } from './pagination';
import { applyAuthForm, authToForm } from './sign-in';
import { applyLifecycleForm, lifecycleToForm } from './support-status';

/**
 * The signature is there to be dropped by a save, and `extra` to be kept, since no form knows of
 * it.
 */
const SHOP = JSON.stringify({ ...minimalManifest, signature: { value: 'old' }, extra: 1 });
const read = (text: string) => recordOf(parseManifest(text));
/**
 * Read back from the text, so the forms start from what a user's manifest would parse to.
 */
const shop = read(SHOP);

/**
 * A blank action lacks only a name, as its path is already "/" and its method has a default. With
 * index null it is added beside the action that the shop has.
 */
const action = (changes: Partial<ReturnType<typeof actionToForm>>, index: number | null = null) =>
  applyActionForm(SHOP, { ...actionToForm(undefined), name: 'Add item', ...changes }, index);
const signIn = (changes: Partial<ReturnType<typeof authToForm>>) =>
  applyAuthForm(SHOP, { ...authToForm(shop), ...changes });
const status = (changes: Partial<ReturnType<typeof lifecycleToForm>>) =>
  applyLifecycleForm(SHOP, { ...lifecycleToForm(shop), ...changes });
/**
 * These three values are the least that a trigger needs: blank paths, prefix and timestamp header
 * are all accepted.
 */
const trigger = (changes: Partial<ReturnType<typeof webhookToForm>>) =>
  applyWebhookForm(SHOP, {
    ...webhookToForm(shop),
    id: 'paid',
    name: 'Paid',
    headerName: 'X-Sign',
    ...changes,
  });
/**
 * The star spares each case a version number, so a refusal comes from the changed field.
 */
const advisory = (changes: Partial<ReturnType<typeof advisoryToForm>>) =>
  applyAdvisoryForm(
    SHOP,
    {
      ...advisoryToForm(undefined),
      id: 'A-1',
      summary: 'Leaks.',
      affectedVersions: '*',
      ...changes,
    },
    null,
  );
/**
 * Wrapped in `pagination` so that it can be spread straight into the changes of an action.
 */
const paging = (changes: object) => ({
  pagination: { ...BLANK_PAGINATION, parameter: 'page', ...changes },
});
/**
 * The fields that an OAuth sign-in in the browser needs. Cases replace one address at a time to
 * reach its own refusal.
 */
const browser = {
  type: 'oauth2',
  authorizationUrl: 'https://id.example.com/a',
  tokenUrl: 'https://id.example.com/t',
  clientId: 'me',
} as const;

describe('the forms of a connector manifest', () => {
  it('make a whole manifest of a blank one', () => {
    // Each form takes the text that the one before returned, as in the builder. The blanks around
    // the name and its umlaut test both the trimming and the making of the id.
    let text = applyIdentityForm(STARTER_MANIFEST, {
      name: ' Über Shop ',
      description: '',
      baseUrl: 'https://api.example.com/v1',
      publisherName: 'Acme Inc.',
      version: '1.0.0',
      category: 'Sales',
    });
    // Commas and line breaks both separate scopes, and the second "read" is dropped.
    text = applyAuthForm(text, { ...authToForm({}), ...browser, scopes: 'read, write\nread' });
    // The second query row is blank and must vanish without a refusal. The page size is typed as
    // text and has to come out as a number.
    text = applyActionForm(
      text,
      {
        ...actionToForm(undefined),
        name: 'List items',
        path: '/items',
        query: [
          { key: 'state', value: '{{ input.state }}' },
          { key: '', value: '' },
        ],
        ...paging({ pageSizeParameter: 'size', pageSize: '50' }),
      },
      null,
    );
    text = applyWebhookForm(text, {
      ...webhookToForm({}),
      id: 'paid',
      name: 'Paid',
      headerName: 'X-Sign',
      payloadPaths: [{ key: 'order', value: 'data.id' }],
    });
    text = applyAdvisoryForm(
      text,
      {
        ...advisoryToForm(undefined),
        id: 'A-1',
        summary: 'Leaks.',
        affectedVersions: '0.9.0 0.9.0',
      },
      null,
    );
    // The schema throws if the forms together leave anything that it does not accept. The match
    // then checks the values nobody typed: the ids, the permitted host and method, and the limits
    // of the pagination.
    expect(connectorManifestSchema.parse(read(text))).toMatchObject({
      id: 'com.acme-inc.uber-shop',
      permissions: { hosts: ['api.example.com'], methods: ['GET'] },
      auth: { oauth2: { scopes: ['read', 'write'] } },
      operations: [
        {
          id: 'list-items',
          pagination: { start: 1, pageSize: 50, maxPages: 20, maxItems: 10_000 },
        },
      ],
      advisories: [{ affectedVersions: ['0.9.0'] }],
    });
  });

  it('leave alone what they do not show, and drop a signature that no longer holds', () => {
    const publisher = { name: 'Example', url: 'https://example.com' };
    const text = JSON.stringify({ ...shop, publisher });
    // The form is read from the shop, whose publisher may differ from the one in the text. The url
    // can therefore survive only if the save takes it from the text.
    const after = read(
      applyIdentityForm(text, { ...identityToForm(shop), baseUrl: 'https://new.example.com' }),
    );
    // The id stays although one could be made from the names. The old host keeps its capitals, and
    // the new one is added after it.
    expect(after).toMatchObject({
      id: 'com.example.shop',
      extra: 1,
      publisher,
      permissions: { hosts: ['API.example.com', 'new.example.com'] },
    });
    // The content was changed, so a signature made over the old content must go.
    expect(after).not.toHaveProperty('signature');
  });

  it('keep what an import knows of a parameter, and lose what a request type cannot have', () => {
    const ids = {
      key: 'ids',
      value: '{{ input.ids }}',
      valueType: 'array',
      explode: false,
    } as const;
    // A POST action with a body, a parameter with its own type and style, and `cookies`, which the
    // form does not show.
    const operation = { ...listing, method: 'POST', query: [ids], bodyTemplate: '{}', cookies: [] };
    const text = JSON.stringify({ ...shop, operations: [operation] });
    // Only method and name change, so any other difference in the result comes from the save
    // itself.
    const form = { ...actionToForm(operation), method: 'GET', name: 'Find' };
    const after = read(applyActionForm(text, form, 0));
    // Compared with toEqual so that a lost or an added field fails the test. The parameter and
    // `cookies` are unchanged, while the body is emptied because GET has none.
    expect(after['operations']).toEqual([
      { ...operation, method: 'GET', name: 'Find', headers: [], bodyTemplate: '' },
    ]);
    expect(after['permissions']).toMatchObject({ methods: ['GET'] });
    // Removing the only action leaves no method permitted, so taking an entry out has to sync the
    // permissions as well.
    expect(read(withoutEntry(text, 'operations', 0))['permissions']).toMatchObject({ methods: [] });
  });

  it('take back to the plain words', () => {
    // Nothing but the type is filled in, so no empty oauth2 object may be left behind.
    expect(read(signIn({ type: 'oauth2' }))['auth']).toEqual({ type: 'oauth2' });
    // The header belongs to another way of signing in and must not slip into a basic one.
    expect(read(signIn({ type: 'basic', header: 'X-Key' }))['auth']).toEqual({ type: 'basic' });
    // An active connector without an end date is the plain case, and it is stored as no lifecycle
    // at all.
    expect(read(status({}))).not.toHaveProperty('lifecycle');
    const until = read(status({ supportUntil: '2027-03-31' }))['lifecycle'];
    // The form holds a day and the manifest a moment: midnight UTC at the start of that day. The
    // next check reads it back to the same day.
    expect(until).toEqual({ status: 'active', supportUntil: '2027-03-31T00:00:00.000Z' });
    expect(lifecycleToForm({ lifecycle: until }).supportUntil).toBe('2027-03-31');
  });

  // Each row pairs a part of the message with the save that has to cause it. The save is wrapped
  // in a function, because it would otherwise throw while the table is being built.
  it.each<[string, () => unknown]>([
    ['Give this action a name', () => action({ name: ' ' })],
    ['already uses the id "list-items"', () => action({ id: 'list-items' })],
    ['must start with "/"', () => action({ path: 'items' })],
    ['may not step outside', () => action({ path: '/a/../b' })],
    ['may not step outside', () => action({ path: '//other' })],
    ['"TRACE" is not a supported', () => action({ method: 'trace' })],
    ['The address may not read "{{ secrets.KEY }}"', () => action({ path: '/{{secrets.KEY}}' })],
    ['no longer exists', () => action({}, 3)],
    ['Header "Cookie"', () => action({ headers: [{ key: 'Cookie', value: 'a\nb' }] })],
    ['"Cookie" carries', () => action({ headers: [{ key: 'Cookie', value: 'a' }] })],
    [
      'Query parameter "A" is listed twice.',
      () => action({ query: ['a', 'A'].map((key) => ({ key, value: '' })) }),
    ],
    ['Give every query parameter a name', () => action({ query: [{ key: '', value: '1' }] })],
    ['applies only to actions that read', () => action({ method: 'POST', ...paging({}) })],
    ['together, or leave both blank', () => action(paging({ pageSize: '5' }))],
    [
      'Maximum pages must be a whole number from 1 to 50.',
      () => action(paging({ maxPages: '51' })),
    ],
    ['The path to the next cursor', () => action(paging({ type: 'cursor' }))],
    ['has to travel somewhere', () => signIn({ type: 'api-key' })],
    ['Enter the sign-in address', () => signIn({ type: 'oauth2', clientId: 'me' })],
    [
      'The token address must use https',
      () => signIn({ ...browser, tokenUrl: 'http://a.example' }),
    ],
    [
      'points at a local or private address',
      () => signIn({ ...browser, authorizationUrl: 'https://192.168.0.1' }),
    ],
    ['Say what "deprecated" means', () => status({ status: 'deprecated' })],
    ['not a real date', () => status({ supportUntil: '2027-02-30' })],
    ['must start with a letter', () => trigger({ id: 'Paid' })],
    ['Name the header that carries', () => trigger({ headerName: '' })],
    ['"(blank)" is not a path', () => trigger({ payloadPaths: [{ key: 'a', value: '' }] })],
    [
      'at most 20 fields',
      () =>
        trigger({
          payloadPaths: Array.from({ length: 21 }, (_, index) => ({
            key: `f${index}`,
            value: 'a',
          })),
        }),
    ],
    ['"1.0" is not a version number like 1.2.3.', () => advisory({ fixedVersion: '1.0' })],
    ['or "*" for all versions', () => advisory({ affectedVersions: '1' })],
    ['The advisory link must be a full web address', () => advisory({ url: 'example' })],
  ])('refuse with "%s"', (message, save) => {
    // A string given to toThrow matches any message that contains it, so the rows need only the
    // telling part.
    expect(save).toThrow(message);
  });

  it('find an entry again after others came or went', () => {
    const [a, b, c] = [{ id: 'a' }, { id: 'b' }, { id: 'c' }];
    const opened = { index: 1, entry: b };
    // With "a" gone, "b" has moved from 1 to 0, so the index it was opened at is not enough.
    expect(placeOf(opened, [b, c])).toBe(0);
    // The id finds the entry although its name is new and its index has changed.
    expect(placeOf(opened, [a, c, { id: 'b', name: 'New' }])).toBe(2);
    // Another entry now stands at index 1, and it must not be taken for the one that is gone.
    expect(placeOf(opened, [a, c])).toBe(-1);
    // Without ids, only what they say tells them apart.
    expect(placeOf({ index: 1, entry: { name: 'B' } }, [{ name: 'A' }, { name: 'C' }])).toBe(-1);
  });
});
