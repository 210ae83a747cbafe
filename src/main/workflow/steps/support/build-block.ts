/** Why a build cannot run on this machine yet, and what the user can do about it. */
export interface BuildBlock {
  readonly title: string;
  readonly summary: string;
  readonly installSteps: readonly string[];
  readonly verifyCommand: string;
  readonly tokenSavingReason: string;
}

export function formatBuildBlock(block: BuildBlock): string {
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
