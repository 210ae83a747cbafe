/*
 * Passes template listing, saving, removal and duplication to the template service, which also
 * reports usage. An update hands over the whole template, not a patch beside an id.
 */
import * as channels from '#shared/channels/apps-templates';

import { templateService } from '../../apps/templates/template-service';
import { routesFor } from '../handle';

export const appsTemplatesRoutes = routesFor(channels, {
  templatesList: () => templateService.list(),
  templatesUpdate: (template) => templateService.save(template),
  templatesDelete: ({ id }) => templateService.remove(id),
  templatesDuplicate: ({ id }) => templateService.duplicate(id),
  templatesUsage: () => templateService.usage(),
});
