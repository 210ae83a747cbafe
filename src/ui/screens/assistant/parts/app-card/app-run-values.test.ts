import { field } from '#shared/forms/form.fixture';
import type { FormLayout } from '#shared/records/app';

import { summarizeAppRun } from './summarize-app-run';
import { valuesForAnotherRun } from './values-for-another-run';

const summary = (fields: Parameters<typeof field>[], values: Record<string, unknown>) =>
  summarizeAppRun(
    { name: 'Offer', formFields: fields.map((each) => field(...each)), formLayout: null },
    values,
  );

it('tells what was submitted in a few lines', () => {
  const fields: Parameters<typeof field>[] = [
    ['title', { type: 'heading' }],
    ['text'],
    ['sent', { type: 'toggle' }],
    ['rows', { type: 'array' }],
    ['tags', { type: 'tags' }],
    ['kinds', { type: 'multiselect' }],
    ['item', { type: 'catalog' }],
    ['branch', { options: ['a', 'b'], optionLabels: ['First', 'Second'] }],
    ['empty'],
  ];
  const values = {
    title: 'x',
    text: ' two\n lines ',
    sent: false,
    rows: [{ a: 1 }],
    tags: ['a', 'b'],
    kinds: { a: false },
    item: { id: '7', title: 'Chair' },
    branch: 'b',
    empty: '',
  };
  expect(summary(fields, values)).toBe(
    'Run “Offer”\ntext: two lines\nsent: No\nrows: 1 row\ntags: a, b\nkinds: None selected\nitem: Chair\nbranch: Second',
  );
  expect(summary([['empty']], { empty: null })).toBe('Run “Offer”');
  const many = Array.from({ length: 11 }, (_, index): [string] => [`f${index}`]);
  expect(summary(many, Object.fromEntries(many.map(([key]) => [key, 'x'])))).toMatch(
    /f7: x\n\+3 more fields$/,
  );
});

it('leaves out what the form had hidden', () => {
  const condition = { id: 'c', fieldId: 'kind', operator: 'equals', value: 'home' } as const;
  const hide = (target: 'field' | 'section' | 'page', targetId: string) =>
    ({ id: targetId, type: 'hide', target, targetId }) as const;
  const formFields = [
    field('kind'),
    field('company'),
    field('street', { section: 'office' }),
    field('desk', { page: 'work' }),
  ];
  const formLayout: FormLayout = {
    mode: 'default',
    orientation: 'horizontal',
    sections: [{ id: 'office', title: 'Office' }],
    pages: [
      { id: 'main', title: 'Main' },
      { id: 'work', title: 'Work' },
    ],
    rules: [
      {
        id: 'r',
        name: 'At home',
        enabled: true,
        when: { operator: 'and', conditions: [condition] },
        actions: [hide('field', 'company'), hide('section', 'office'), hide('page', 'work')],
      },
    ],
  };
  const values = { kind: 'home', company: 'A', street: 'B', desk: 'C' };
  expect(summarizeAppRun({ name: 'Visit', formFields, formLayout }, values)).toBe(
    'Run “Visit”\nkind: home',
  );
});

it('never tells a password or a PIN, wherever it stands', () => {
  const text = summary(
    [
      ['password', { type: 'password' }],
      ['pin', { type: 'pin' }],
      ['login', { type: 'group', itemFields: [field('secret', { type: 'password' })] }],
      ['copy'],
      ['address'],
    ],
    {
      password: 'hunter-22',
      pin: '4711',
      login: { secret: 'swordfish' },
      copy: 'is hunter-22',
      address: 'https://me:gh-token@example.com/a.git',
    },
  );
  expect(summary([['repository']], { repository: 'https://ann:t0ken@git.test/a' })).not.toContain(
    't0ken',
  );
  expect(text).toContain('password: ••••••••\npin: ••••••••\nlogin: {"secret":"••••••••"}');
  expect(text).not.toMatch(/hunter|4711|swordfish|gh-token/);
});

it('asks again for what an earlier run has not kept', () => {
  const fields = [field('name'), field('code', { type: 'pin' }), field('scan', { type: 'file' })];
  const site = 'https://ann:[redacted]@git.test/a';
  const values = { name: 'Ann', code: '••••••••', scan: 'scan.pdf', site };
  expect(valuesForAnotherRun(fields, values)).toEqual({
    name: 'Ann',
    code: '',
    site: 'https://git.test/a',
  });
});
