import { answers, commandGroup, eventGroup, SECOND, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import type { CatalogItem } from '#shared/forms/catalog/catalog-item';
import type { TemplateCollection } from '#shared/forms/catalog/template-collections';
import type { FormOptions } from '#shared/forms/form-options';
import type { HttpActionResult } from '#shared/records/http-action';

export const events = eventGroup({});

/** What the fields of a form offer for choice, and the requests that they send. */
export const commands = commandGroup('apps', {
  readSwagger: { channel: 'apps:swagger:read', timeLimit: 35 * SECOND, slowAfter: 15 * SECOND },
  httpRequest: { channel: 'apps:http-request', timeLimit: 35 * SECOND, slowAfter: 15 * SECOND },
  catalogImage: { channel: 'apps:catalog:image', slowAfter: 15 * SECOND },
  allowCatalogAddress: { channel: 'apps:catalog:allow-address' },
  catalogItems: { channel: 'apps:catalog:items', slowAfter: 15 * SECOND },
  templateCollectionItems: { channel: 'apps:template-collection:items' },
  templateCollections: { channel: 'apps:template-collections' },
  formOptions: { channel: 'apps:form:options', timeLimit: 25 * SECOND, slowAfter: 15 * SECOND },
});

/** Of the app whose catalog asks: one from the marketplace may not go everywhere. */
const appId = () => z.string().min(1).max(240);

const texts = () => z.record(z.string(), z.string()).optional();

export const contracts = () => ({
  /** The description of an API, parsed. */
  readSwagger: takes(() => z.object({ url: z.url() })).answers<unknown>(),
  /** Fails for every status that tells of an error. */
  httpRequest: takes(() =>
    z.object({
      url: z.url(),
      method: z.enum(['GET', 'POST', 'PUT', 'DELETE']),
      headers: texts(),
      params: texts(),
      body: z.string().optional(),
      catalogOf: appId().optional(),
    }),
  ).answers<HttpActionResult>(),
  /** The picture at an address, as one that pages may show. */
  catalogImage: takes(() =>
    z.object({ url: z.string().min(1).max(4000), catalogOf: appId().optional() }),
  ).answers<{
    readonly dataUrl: string;
  }>(),
  /** Lets the catalogs of an app from the marketplace reach an address of this machine or its network. */
  allowCatalogAddress: takes(() => z.object({ appId: appId(), url: z.url() })).answers<void>(),
  /** What a connector's tool gives. Only one that reads is called. */
  catalogItems: takes(() =>
    z.object({
      connectorId: z.string().min(1).max(200),
      /** Finds the connector of an app that came from another machine. */
      connectorName: z.string().max(200).optional(),
      toolName: z.string().min(1).max(200),
      arguments: z.record(z.string().max(120), z.string().max(10_000)).optional(),
    }),
  ).answers<{ readonly data: unknown }>(),
  templateCollectionItems: takes(() =>
    z.object({ collection: z.string().min(1).max(120) }),
  ).answers<readonly CatalogItem[]>(),
  templateCollections: answers<readonly TemplateCollection[]>(),
  /** The choices that a provider finds for the value of another field. */
  formOptions: takes(() =>
    z.object({
      provider: z.string().trim().min(1).max(80),
      argument: z.string().max(2000).default(''),
    }),
  ).answers<FormOptions>(),
});
