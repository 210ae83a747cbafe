import { MINUTE, commandGroup, eventGroup, notYet } from '#shared/commands/declare';

export const events = eventGroup({
  /** The current phase of an AI project plan being generated, tagged with its operation. */
  projectGenerationProgress: notYet(),
});

/** Project plans and specs written by AI. */
export const commands = commandGroup('project', {
  generateClarify: { needs: 'model', callsPerMinute: 20 },
  generate: {
    needs: 'model',
    keptAliveBy: events.projectGenerationProgress,
    slowAfter: 20 * MINUTE,
    callsPerMinute: 10,
  },
  generateCancel: { timeLimit: 3 * MINUTE },
  refineSpecs: { needs: 'model', timeLimit: 30 * MINUTE },
});

export const contracts = () => ({
  generateClarify: notYet('Planning projects with AI'),
  generate: notYet('Planning projects with AI'),
  generateCancel: notYet('Planning projects with AI'),
  refineSpecs: notYet('Planning projects with AI'),
});
