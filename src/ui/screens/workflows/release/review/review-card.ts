import { Component, input, model, output } from '@angular/core';

import type {
  ConfigurationReviewRequest,
  ReviewDecision,
} from '#shared/records/configuration-review';

import { MomentPipe } from '../../../../kit/time/moment';
import { shortHash } from '../short-hash';

const TONES = {
  approved: 'qx-tone-success',
  'changes-requested': 'qx-tone-danger',
  stale: 'qx-tone-danger',
  open: 'qx-tone-warning',
  closed: 'qx-tone-warning',
} as const;

/** One review: what was committed, what was decided, and on the current one, a say in it. */
@Component({
  selector: 'qx-review-card',
  imports: [MomentPipe],
  host: {
    role: 'article',
    '[attr.aria-label]': 'request().title',
    '[class.is-current]': 'isCurrent()',
    '[class.is-stale]': 'request().stale',
  },
  templateUrl: './review-card.html',
  styleUrl: './review-card.css',
})
export class ReviewCardComponent {
  readonly request = input.required<ConfigurationReviewRequest>();
  /** It is about exactly the release that the user looks at. */
  readonly isCurrent = input.required<boolean>();
  readonly canDecide = input.required<boolean>();
  readonly busy = input.required<boolean>();
  readonly note = model('');
  readonly commented = output();
  readonly decided = output<ReviewDecision>();

  protected readonly tones = TONES;
  protected readonly shortHash = shortHash;
}
