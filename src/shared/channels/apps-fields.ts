import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** What the fields of a form offer for choice, and the requests that they send. */
export const commands = commandGroup('apps', {
  readSwagger: { channel: 'apps:swagger:read' },
  httpRequest: { channel: 'apps:http-request' },
  catalogImage: { channel: 'apps:catalog:image' },
  catalogItems: { channel: 'apps:catalog:items' },
  templateCollectionItems: { channel: 'apps:template-collection:items' },
  templateCollections: { channel: 'apps:template-collections' },
  formOptions: { channel: 'apps:form:options' },
});

export const contracts = () => ({
  readSwagger: notYet('This kind of form field'),
  httpRequest: notYet('This kind of form field'),
  catalogImage: notYet('This kind of form field'),
  catalogItems: notYet('This kind of form field'),
  templateCollectionItems: notYet('This kind of form field'),
  templateCollections: notYet('This kind of form field'),
  formOptions: notYet('This kind of form field'),
});
