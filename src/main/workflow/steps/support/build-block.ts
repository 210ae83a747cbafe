import type { PrerequisiteBlock } from '#shared/worker-calls/build';

/** The setup guide as the text that a blocked task shows. */
export function formatBuildBlock(block: PrerequisiteBlock): string {
  return [
    block.title,
    '',
    block.summary,
    '',
    'Setup guide:',
    ...block.installSteps.map((step, index) => `${index + 1}. ${step}`),
    '',
    `Verify with: ${block.verifyCommand}`,
    '',
    block.tokenSavingReason,
  ].join('\n');
}
