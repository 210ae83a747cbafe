/*
 * Passes configuration reviews to their service, from setting the policy and creating a review to
 * commenting on it and deciding it.
 */
import * as channels from '#shared/channels/configuration-review';

import { configurationReviewService } from '../../reviews/review-service';
import { routesFor } from '../handle';

export const configurationReviewRoutes = routesFor(channels, {
  // The request itself may be absent; the service then gets undefined as workflow id.
  status: (request) => configurationReviewService.status(request?.workflowId),
  policy: (policy) => configurationReviewService.setPolicy(policy),
  create: (review) => configurationReviewService.create(review),
  decide: (decision) => configurationReviewService.decide(decision),
  comment: (comment) => configurationReviewService.comment(comment),
});
