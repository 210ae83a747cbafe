/*
 * Turns the APIs held by ApiConnectors into the entries that a connector list filters, pages and
 * shows. The records are computed from its signals, so a new sign-in status, installation or usage
 * gives new entries without another load. Creating and opening go to the shared editor, while
 * removing goes to ConnectorRemoval and is followed by a refresh.
 */
import { Injectable, computed, inject } from '@angular/core';

import { apiIntegrationStatusInput, connectorStatusFor } from '#shared/connectors/connector-status';
import type { ConnectorProvenanceStatus } from '#shared/records/connector-package';
import type { ApiIntegration } from '#shared/records/integration';

import type { RecordAction } from '../../../kit/collection/record-actions';
import { CONNECTOR_FILTERS, type ConnectorEntry, ConnectorList } from '../connector-kind';
import { ConnectorEditor } from '../editor/connector-editor';
import { ConnectorRemoval } from '../usages/connector-removal';
import { ApiConnectors } from './api-connectors';
import { AUTH_LABELS, hostOf } from './api-texts';
import { categoryColorFor } from './category-color';

const PAGE_SIZE = 12;

/** The APIs that workflows, dashboards, apps and agents can call. */
@Injectable()
export class ApiConnectorList extends ConnectorList {
  private readonly connectors;
  private readonly editor = inject(ConnectorEditor);
  private readonly removal = inject(ConnectorRemoval);

  constructor() {
    // Kept in a local first, because `this` cannot be used before super has run and the computed
    // records need it.
    const connectors = inject(ApiConnectors);
    super({
      noun: 'API',
      records: computed(() =>
        connectors
          .integrations()
          .filter(isListed)
          .map((integration) => entryOf(integration, connectors)),
      ),
      identify: ({ id }) => id,
      nameOf: ({ name }) => name,
      filters: CONNECTOR_FILTERS,
      pageSize: PAGE_SIZE,
      // What it answers or throws goes on to the base class: a sentence when some sign-ins could
      // not be read, an error when the APIs could not.
      load: () => connectors.load(),
    });
    this.connectors = connectors;
  }

  create(): void {
    this.editor.create();
  }

  /**
   * Entries carry only what a card shows, so the full record is looked up by id. An id that is no
   * longer there opens nothing.
   */
  open({ id }: Pick<ConnectorEntry, 'id'>): void {
    const integration = this.connectors.integrations().find((each) => each.id === id);
    if (integration) this.editor.open(integration);
  }

  menuItems(entry: ConnectorEntry): readonly RecordAction[] {
    return [
      { id: 'edit', label: 'Edit', icon: 'edit', keys: 'Enter', run: () => this.open(entry) },
      {
        id: 'delete',
        label: 'Delete',
        icon: 'trash',
        keys: 'Delete',
        danger: true,
        run: () => this.remove(entry),
      },
    ];
  }

  /** Answers whether it is gone. */
  async remove(connector: Pick<ConnectorEntry, 'id' | 'name'>): Promise<boolean> {
    const isGone = await this.removal.remove('api', connector);
    // Read again only when it is gone; a removal that did not happen leaves the list as it is.
    if (isGone) await this.refresh();
    return isGone;
  }
}

/** One that came with Orvane shows once it can be used. */
const isListed = ({ id, hasCredential, authType }: ApiIntegration) =>
  !id.startsWith('builtin-') || hasCredential || authType === 'oauth2' || authType === 'none';

/**
 * Runs inside the computed records, so the signals read here are tracked as well. Optional parts
 * are left out rather than set to undefined: a remark needs a detail and a tone other than 'ok',
 * an origin needs an installation, and usages are missing until they have been read. After that,
 * an API without any gets an empty array.
 */
function entryOf(integration: ApiIntegration, connectors: ApiConnectors): ConnectorEntry {
  const { id, name, category, description, baseUrl, endpoints, authType } = integration;
  const signIn = connectors.signIns().get(id) ?? null;
  const installation = connectors.installations().find((each) => each.integrationId === id);
  const status = connectorStatusFor({
    ...apiIntegrationStatusInput(integration, signIn),
    certification: installation?.currentCertificationStatus ?? null,
  });
  const usages = connectors.usages();
  return {
    id,
    name,
    group: category,
    color: categoryColorFor(category),
    status,
    text: description || 'No description provided.',
    ...(status.detail &&
      status.tone !== 'ok' && { remark: { text: status.detail, tone: status.tone } }),
    ...(installation && { origin: originOf(installation) }),
    facts: [
      { label: 'Host', value: hostOf(baseUrl), hint: baseUrl },
      { label: 'Endpoints', value: endpoints.length.toLocaleString() },
      { label: 'Sign-in', value: AUTH_LABELS[authType] },
    ],
    ...(usages && { usages: usages[id] ?? [] }),
    searchText: [name, category, description].join(' '),
  };
}

/**
 * Version 1.2.0 with a key fingerprint and no registry reads "Version 1.2.0, signed by its
 * publisher". The hint joins the messages of the checks that did not pass, and is blank when all
 * did.
 */
function originOf(installation: ConnectorProvenanceStatus): NonNullable<ConnectorEntry['origin']> {
  const { version, publisherKeyFingerprint, registryId, currentChecks } = installation;
  const signed = publisherKeyFingerprint ? 'signed by its publisher' : 'not signed';
  const source = registryId ? `, from the registry ${registryId}` : '';
  const findings = currentChecks.filter(({ status }) => status !== 'pass');
  return {
    text: `Version ${version}, ${signed}${source}`,
    hint: findings.map(({ message }) => message).join(' '),
  };
}
