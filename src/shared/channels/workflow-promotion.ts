import { commandGroup, eventGroup, takes } from '#shared/commands/declare';
import { z } from '#shared/commands/schema-language';
import {
  type PromotionPreview,
  RELEASE_STAGES,
  type WorkflowRelease,
} from '#shared/workflow/promotion/release';

export const events = eventGroup({});

/** Promotion of workflows to another environment. */
export const commands = commandGroup('workflow', {
  promotionPreview: {},
  promotionHistory: {},
  promote: {},
});

const workflowSchema = () => z.object({ id: z.string().min(1) });
const targetSchema = () => workflowSchema().extend({ target: z.enum(RELEASE_STAGES) });

export const contracts = () => ({
  promotionPreview: takes(targetSchema).answers<PromotionPreview>(),
  /** The releases of the workflow in every stage, newest first. */
  promotionHistory: takes(workflowSchema).answers<readonly WorkflowRelease[]>(),
  promote: takes(() =>
    targetSchema().extend({
      note: z.string().max(1000).optional(),
      /** The user saw the preview and agreed. */
      approved: z.boolean().optional(),
      /** The fingerprint of that preview: anything else is not promoted. */
      expectedFingerprint: z.string().max(64).optional(),
    }),
  ).answers<WorkflowRelease>(),
});
