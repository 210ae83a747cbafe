/** Something about skills that cannot be done, in a sentence for the user. */
export class SkillError extends Error {
  override readonly name = 'SkillError';
  readonly code = 'SKILL_ERROR';
}
