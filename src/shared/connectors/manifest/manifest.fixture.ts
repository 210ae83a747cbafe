export const listing = {
  id: 'list-items',
  name: 'List items',
  description: 'Lists the items.',
  method: 'GET',
  path: '/items',
};

/** A connector that says the least it must, with one described operation. */
export const minimalManifest = {
  manifestVersion: 1,
  id: 'com.example.shop',
  version: '1.2.0',
  name: 'Shop',
  publisher: { name: 'Example' },
  baseUrl: 'https://api.example.com/v1',
  permissions: { hosts: ['API.example.com'], methods: ['GET'] },
  operations: [listing],
};
