import { commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({});

/** Workflows written and changed by AI. */
export const commands = commandGroup('workflow', {
  clarify: { needs: 'model', callsPerMinute: 20 },
  generate: { needs: 'model', callsPerMinute: 10 },
  refine: { needs: 'model', callsPerMinute: 10 },
});

export const contracts = () => ({
  clarify: notYet('Writing workflows with AI'),
  generate: notYet('Writing workflows with AI'),
  refine: notYet('Writing workflows with AI'),
});
