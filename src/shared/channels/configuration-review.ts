import { MINUTE, commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import {
  type ConfigurationReviewRequest,
  type ConfigurationReviewStatus,
  REVIEW_DECISIONS,
  REVIEW_GATES,
  REVIEW_TARGETS,
} from '#shared/records/configuration-review';

export const events = eventGroup({});

/** Configuration reviews. */
export const commands = commandGroup('configurationReview', {
  status: {},
  policy: {},
  create: { timeLimit: 10 * MINUTE },
  decide: {},
  comment: {},
});

const idSchema = () => z.string().min(1).max(200);
const longText = () => z.string().max(2000);

export const contracts = () => ({
  /** The reviews of one workflow, or of all. */
  status: takes(() =>
    z.strictObject({ workflowId: idSchema().optional() }).optional(),
  ).answers<ConfigurationReviewStatus>(),
  /** Answers with the reviews of all workflows. */
  policy: takes(() =>
    z.strictObject({ productionReview: z.enum(REVIEW_GATES), repositoryPath: longText() }),
  ).answers<ConfigurationReviewStatus>(),
  /** Commits the manifest of the release to the repository. */
  create: takes(() =>
    z.strictObject({
      workflowId: idSchema(),
      target: z.enum(REVIEW_TARGETS),
      title: z.string().trim().min(1).max(160),
      description: longText().optional(),
      /** Takes the place of the policy's. */
      repositoryPath: longText().optional(),
    }),
  ).answers<ConfigurationReviewRequest>(),
  decide: takes(() =>
    z.strictObject({
      id: idSchema(),
      decision: z.enum(REVIEW_DECISIONS),
      note: longText().optional(),
      /** Of the release that the user saw. */
      expectedFingerprint: z.string().regex(/^[0-9a-f]{64}$/i),
    }),
  ).answers<ConfigurationReviewRequest>(),
  comment: takes(() =>
    z.strictObject({ id: idSchema(), body: z.string().trim().min(1).max(4000) }),
  ).answers<ConfigurationReviewRequest>(),
});
