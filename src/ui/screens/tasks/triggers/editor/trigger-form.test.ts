import type { EmailTrigger } from '#shared/records/email-trigger';

import { type TriggerForm, formOf, missingIn, resultOf } from './trigger-form';

const blank = formOf({}, 'webhook:generic');
const ready: TriggerForm = {
  ...formOf({}, 'email:imap'),
  name: ' Jobs ',
  workflowId: 'w1',
  username: ' ada@example.org ',
  password: 'pass word',
  host: 'imap.example.org',
};

describe('missingIn', () => {
  it.each<[string, TriggerForm, boolean, string[]]>([
    ['nothing entered', blank, false, ['a name', 'a workflow']],
    [
      'a mailbox of one’s own',
      { ...blank, source: 'email:imap', name: ' ', workflowId: 'w1' },
      false,
      ['a name', 'a mailbox address', 'an IMAP host', 'an app password'],
    ],
    ['the stored password', { ...ready, password: '' }, true, []],
    [
      'an end before the start',
      { ...ready, dateFrom: '2027-01-02', dateTo: '2027-01-01' },
      false,
      ['a valid date range'],
    ],
    ['one day', { ...ready, dateFrom: '2027-01-02', dateTo: '2027-01-02' }, false, []],
    [
      'two files under one name',
      {
        ...ready,
        referenceFiles: ['my cv', 'myCv'].map((variableName) => ({ variableName, path: '/cv' })),
      },
      false,
      ['a variable name of its own for each reference file'],
    ],
    ['an emptied port', { ...ready, port: NaN }, false, ['a port between 1 and 65535']],
  ])('%s', (_, form, isEdit, items) => {
    expect(Object.values(missingIn(form, isEdit))).toEqual(items);
  });
});

describe('resultOf', () => {
  it('leaves out files without a name or a path', () => {
    const referenceFiles = [
      { variableName: 'my cv', path: ' /home/ada/cv.pdf ' },
      { variableName: ' ', path: '/home/ada/a.pdf' },
      { variableName: 'letter', path: ' ' },
    ];
    expect(
      resultOf({ ...ready, referenceFiles, pollSeconds: NaN, dateTo: '' }).input,
    ).toMatchObject({
      name: 'Jobs',
      username: 'ada@example.org',
      password: 'pass word',
      host: 'imap.example.org',
      referenceFiles: [{ variableName: 'myCv', path: '/home/ada/cv.pdf' }],
      attachmentPath: '/home/ada/cv.pdf',
      pollSeconds: 120,
      dateTo: null,
    });
  });

  it('keeps what an edited trigger has and the form does not show', () => {
    const email = { provider: 'gmail', dateFrom: '2026-12-01', name: 'Mail' } as EmailTrigger;
    expect(formOf({ email }, 'webhook:generic')).toMatchObject({
      source: 'email:gmail',
      dateFrom: '2026-12-01',
      password: '',
    });
    expect(resultOf(blank).input).not.toHaveProperty('payloadPaths');
  });
});
