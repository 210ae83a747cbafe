/*
 * Serves what app fields need while a form is designed or filled in: API descriptions, HTTP calls,
 * catalog images and items, template collections and option lists. Handlers that may wait on
 * outside sources hand on the call's abort signal, so a cancelled call can stop its work.
 */
import * as channels from '#shared/channels/apps-fields';

import { fetchCatalogImage } from '../../apps/catalogs/catalog-image-service';
import { connectorItems } from '../../apps/catalogs/connector-items';
import { resolveFormOptions } from '../../apps/options/form-options';
import { allowCatalogAddress } from '../../apps/requests/app-reach';
import { runAppHttpRequest } from '../../apps/requests/http-action';
import { readSwaggerJson } from '../../apps/requests/read-swagger';
import { templateCollectionService } from '../../apps/templates/template-collection-service';
import { routesFor } from '../handle';

export const appsFieldsRoutes = routesFor(channels, {
  readSwagger: ({ url }, { signal }) => readSwaggerJson(url, signal),
  httpRequest: (request, { signal }) => runAppHttpRequest(request, signal),
  // The signal sits between the address and catalogOf here, whereas the neighbouring calls take it
  // last.
  catalogImage: ({ url, catalogOf }, { signal }) => fetchCatalogImage(url, signal, catalogOf),
  // Permission is stored per app, which is why the app id goes along with the address.
  allowCatalogAddress: ({ appId, url }) => allowCatalogAddress(appId, url),
  catalogItems: (request, { signal }) => connectorItems(request, signal),
  templateCollectionItems: ({ collection }) => templateCollectionService.items(collection),
  templateCollections: () => templateCollectionService.collections(),
  formOptions: ({ provider, argument }, { signal }) =>
    resolveFormOptions(provider, argument, signal),
});
