import { expect, test } from 'vitest';

import {
  describeRequirements,
  unmetConnectorRequirements,
} from '#shared/dashboards/connector-requirements';
import {
  isPlaceholderValue,
  missingConnectorError,
  unconfiguredSourceError,
} from '#shared/dashboards/source-error';

const UUID = '0c6a1a52-6e4e-4d0a-9d5b-0c6a1a526e4e';

test('values that a template left open are no values', () => {
  const open = ['REPLACE_WITH_YOUR_ID', 'replace me', ' CHANGEME ', 'YOUR_SHEET_ID_HERE', '<id>'];
  const set = ['REPLACEMENT', 'CHANGE_ME_LATER', '', '<a><b>', 7];
  expect([...open, ...set].filter(isPlaceholderValue)).toEqual(open);
});

test('says which connector to install, and what to set', () => {
  const parameters = { spreadsheetId: 'CHANGE_ME', sheet_name: '<name>', range: 'A1' };
  expect(missingConnectorError({ connectorId: UUID }).message).toContain(`connector (id ${UUID})`);
  expect(missingConnectorError({ connectorId: 'Sheets' }, 2).message).toMatch(/^2 installed/);
  expect(missingConnectorError({ connectorName: 'Sheets', parameters }).message).toMatch(
    /Install ‘Sheets’ .*, then set the spreadsheet id and sheet name in this widget's data source\.$/,
  );
  expect(unconfiguredSourceError({ connectorId: 'OV123456789', parameters })?.message).toMatch(
    /^Set the spreadsheet id and sheet name in this widget's data source — /,
  );
  expect(unconfiguredSourceError({ parameters: { range: 'A1' } })).toBeNull();
});

test('names what a dashboard needs and does not find, each once', () => {
  const api = (connectorId: string, connectorName?: string) => ({
    dataSource: { sourceType: 'api', connectorId, connectorName },
  });
  const database = { dataSource: { sourceType: 'sql', connectionId: 'orvane.database.DB1' } };
  const dashboard = {
    widgets: [api('x', 'Mail'), api('y', 'Sheets'), api('y'), database, { dataSource: {} }],
    globalFilters: [api('z', 'Chat')],
  };
  const connectors = [{ id: 'C1', name: ' mail ' }];
  const unmet = (databases: { id: string; name: string }[]) =>
    describeRequirements(unmetConnectorRequirements(dashboard, { connectors, databases }));
  expect(unmet([{ id: 'DB1', name: 'Shop' }])).toBe('‘Sheets’ and ‘Chat’');
  expect(unmet([])).toBe('‘Sheets’, ‘DB1’ and ‘Chat’');
});
