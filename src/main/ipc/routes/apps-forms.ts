/*
 * Passes form listing, saving, removal and duplication to the form service; an update hands over
 * the whole form, not a patch beside an id.
 */
import * as channels from '#shared/channels/apps-forms';

import { formService } from '../../apps/forms/form-service';
import { routesFor } from '../handle';

export const appsFormsRoutes = routesFor(channels, {
  formsList: () => formService.list(),
  formsUpdate: (form) => formService.save(form),
  formsDelete: ({ id }) => formService.remove(id),
  formsDuplicate: ({ id }) => formService.duplicate(id),
});
