import { withinTime } from '#node/within-time';
import { describeTables } from '#shared/data-sources/table-line';
import type { DatabaseConnection, DatabaseTable } from '#shared/records/data-source';
import {
  connectionIdFromConnector,
  databaseConnectorId,
} from '#shared/steps/database/database-connector';
import type { WorkflowStep } from '#shared/workflow/definition';
import { plainText } from '#shared/workflow/json-value';
import { allSteps } from '#shared/workflow/step-tree';

import { accountIdentity } from '../../core/account';
import { appRepo } from '../../database/repos/app-repo';
import { getNotificationEmailProvidersForSending } from '../../settings/notification-providers';
import type { DraftWait } from './draft-request';

/** A database that does not answer by then is described without its tables. */
const LONGEST_WAIT_MS = 5000;
/** Of all databases together. */
const LONGEST_DESCRIPTION = 30_000;

interface UserDatabases {
  list(): readonly DatabaseConnection[];
  introspect(id: string, signal?: AbortSignal): Promise<readonly DatabaseTable[]>;
}

let databases: UserDatabases = { list: () => [], introspect: () => Promise.resolve([]) };

/** Databases stand on a higher floor, so the start hands them over. */
export function provideDatabases(all: UserDatabases): void {
  databases = all;
}

/** What the steps of a draft can use of the user's, for the model that writes them. */
export async function describeSurroundings({ signal }: DraftWait = {}): Promise<string> {
  const connections = databases.list();
  const room = LONGEST_DESCRIPTION / Math.max(connections.length, 1);
  const described = await Promise.all(
    connections.map(async ({ id, name, engine, readOnly }) => {
      const limit = { ms: LONGEST_WAIT_MS, timeoutMessage: 'The database was too slow.', signal };
      const tables = await withinTime(limit, (ending) => databases.introspect(id, ending)).catch(
        () => [],
      );
      signal?.throwIfAborted();
      const access = readOnly === false ? '' : ', read-only';
      return [`"${id}" is "${name}" (${engine}${access}):`, describeTables(tables, room)]
        .filter(Boolean)
        .join('\n');
    }),
  );
  const address = ownAddress();
  return [
    ...(described.length > 0
      ? [["# The user's databases, by their connectionId", ...described].join('\n')]
      : []),
    ...(address ? [`# The user's own e-mail address\n${address}`] : []),
  ].join('\n\n');
}

/** What people fill in before a workflow runs, as its steps read it. */
export function describeForms(workflowId: string): string {
  const apps = appRepo.list().filter((app) => app.workflowId === workflowId);
  return apps
    .map(({ name, formFields }) =>
      [
        `# The form of the app "${name}", which starts this workflow`,
        ...formFields.map(({ key, label, itemFields = [] }) => {
          const columns = itemFields.map((item) => item.key).join(', ');
          return `- {{ input.params.${key} }}: ${label}${columns && `, a list of ${columns}`}`;
        }),
      ].join('\n'),
    )
    .join('\n\n');
}

/** Where the user reads notifications, or else the address of the account. */
function ownAddress(): string | undefined {
  const [mailbox] = getNotificationEmailProvidersForSending();
  const { to, from, username } = mailbox ?? {};
  const addresses = [to, accountIdentity.current()?.email, from, username];
  return addresses.find((text) => text && /^[^\s@]+@[^\s@]+$/.test(text));
}

/** Steps find a database by its name too, but the editor and its connectors only by the id. */
export function nameDatabasesById(steps: readonly WorkflowStep[]): void {
  const idOf = (reference: string) => {
    const connections = databases.list();
    if (connections.some(({ id }) => id === reference)) return undefined;
    const named = connections.filter(({ name }) => name === reference);
    return named.length === 1 ? named[0]?.id : undefined;
  };
  for (const { inputs } of allSteps(steps)) {
    const id = idOf(plainText(inputs.connectionId).trim());
    if (id) inputs.connectionId = id;
    const connected = idOf(connectionIdFromConnector(plainText(inputs.connectorId)) ?? '');
    if (connected) inputs.connectorId = databaseConnectorId(connected);
  }
}
