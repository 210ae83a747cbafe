import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** Apps, forms and templates written and changed by AI. */
export const commands = commandGroup('apps', {
  formsClarify: { channel: 'apps:forms:clarify', needs: 'model', callsPerMinute: 20 },
  formsGenerate: { channel: 'apps:forms:generate', needs: 'model', callsPerMinute: 10 },
  formsRefine: { channel: 'apps:forms:refine', needs: 'model', callsPerMinute: 10 },
  templatesClarify: { channel: 'apps:templates:clarify', needs: 'model', callsPerMinute: 20 },
  templatesGenerate: { channel: 'apps:templates:generate', needs: 'model', callsPerMinute: 10 },
  templatesRefine: { channel: 'apps:templates:refine', needs: 'model', callsPerMinute: 10 },
  appsClarify: { channel: 'apps:app:clarify', needs: 'model', callsPerMinute: 20 },
  appsGenerate: { channel: 'apps:app:generate', needs: 'model', callsPerMinute: 10 },
  appsRefine: { channel: 'apps:app:refine', needs: 'model', callsPerMinute: 10 },
});

export const contracts = () => ({
  formsClarify: notYet('Writing apps with AI'),
  formsGenerate: notYet('Writing apps with AI'),
  formsRefine: notYet('Writing apps with AI'),
  templatesClarify: notYet('Writing apps with AI'),
  templatesGenerate: notYet('Writing apps with AI'),
  templatesRefine: notYet('Writing apps with AI'),
  appsClarify: notYet('Writing apps with AI'),
  appsGenerate: notYet('Writing apps with AI'),
  appsRefine: notYet('Writing apps with AI'),
});
