/*
 * Offers AI drafting of forms, templates and apps through three drafters made by one factory, each
 * given its own draft kind. The drafters' functions serve directly as handlers, so a change to
 * their parameters changes what the channels accept.
 */
import * as channels from '#shared/channels/apps-authoring';

import { APP_DRAFTS, FORM_DRAFTS, TEMPLATE_DRAFTS } from '../../apps/drafting/draft-kinds';
import { draftWithAi } from '../../apps/drafting/draft-with-ai';
import { routesFor } from '../handle';

const forms = draftWithAi(FORM_DRAFTS);
const templates = draftWithAi(TEMPLATE_DRAFTS);
const apps = draftWithAi(APP_DRAFTS);

export const appsAuthoringRoutes = routesFor(channels, {
  formsClarify: forms.clarify,
  formsGenerate: forms.generate,
  formsRefine: forms.refine,
  templatesClarify: templates.clarify,
  templatesGenerate: templates.generate,
  templatesRefine: templates.refine,
  appsClarify: apps.clarify,
  appsGenerate: apps.generate,
  appsRefine: apps.refine,
});
