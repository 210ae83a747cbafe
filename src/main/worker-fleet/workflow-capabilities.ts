import type { WorkerCapability } from '#shared/channels/worker-fleet';

/** What a workflow needs when one of the words stands anywhere in it. */
const CAPABILITIES_BY_WORD: readonly (readonly [
  words: readonly string[],
  needed: readonly WorkerCapability[],
])[] = [
  [['AI_', 'AGENT', 'LLM', 'PROMPT'], ['ai']],
  [['GIT_', 'GITHUB', 'REPOSITORY'], ['git']],
  [
    ['RUN_COMMAND', 'BUILD', 'TEST', 'PACKAGE', 'DEPLOY'],
    ['build', 'shell'],
  ],
  [['PDF', 'DOCUMENT', 'SPREADSHEET', 'TEMPLATE'], ['document']],
  [['HTTP', 'WEBHOOK', 'EMAIL', 'SLACK', 'TELEGRAM', 'DISCORD', 'API_'], ['network']],
];

/** The capabilities that a task needs, from the workflow that was frozen with it. */
export function capabilitiesForWorkflowSnapshot(
  snapshot: string | null | undefined,
): WorkerCapability[] {
  const text = (snapshot ?? '').toUpperCase();
  const needed = CAPABILITIES_BY_WORD.filter(([words]) =>
    words.some((word) => text.includes(word)),
  );
  return ['general', ...needed.flatMap(([, capabilities]) => capabilities)];
}
