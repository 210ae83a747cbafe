import type { WebhookMessage, WebhookRequest } from '#shared/records/webhook';
import type { SignatureMode } from '#shared/triggers/signature-modes';

/** What Orvane knows about a service that can call it. */
export interface WebhookServiceFacts {
  readonly label: string;
  /** The name of an icon of the kit. */
  readonly icon: string;
  /** What starts a run, for somebody who has never set one up. */
  readonly summary: string;
  /** How its deliveries may be signed. The first holds until somebody sets up another. */
  readonly modes: readonly [SignatureMode, ...SignatureMode[]];
  /** The header with the service's own id of an event. */
  readonly eventIdHeader: string;
  /** Whether it sends a delivery again and again until the answer is a success. */
  readonly repeatsUntilTaken?: true;
  /** Undefined when a delivery says nothing to act on. */
  readonly read: (request: WebhookRequest) => WebhookMessage | undefined;
  /** Deliveries to try a trigger with. "Test" sends the first. */
  readonly samples: readonly [SampleDelivery, ...SampleDelivery[]];
  readonly guide: ConnectionGuide;
}

/** Its body is JSON, or else a form, unless the headers say something else. */
interface SampleDelivery extends Partial<WebhookRequest> {
  readonly label: string;
}

/** How somebody connects a service with a trigger. */
export interface ConnectionGuide {
  readonly label: string;
  /** Names the button, where Orvane registers the address with the service by itself. */
  readonly registerLabel?: string;
  readonly fields: readonly GuideField[];
  readonly steps: readonly GuideStep[];
}

interface GuideField {
  readonly key: 'token' | 'repo' | 'signingSecret';
  readonly label: string;
  readonly placeholder: string;
  readonly type?: 'password';
}

interface GuideStep {
  readonly text: string;
  readonly link?: { readonly label: string; readonly url: string };
}

export const SAMPLE_TEXT = 'Test message from Orvane webhook test.';
