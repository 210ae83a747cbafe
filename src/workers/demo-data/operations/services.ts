/*
 * Lists the services that the sample data speaks of, each with its endpoints and its share of the
 * log lines. The weights add up to 100, so they read as percentages: payments get 14. drawLine
 * compares with the name 'payments' to apply the outage, so the two have to match.
 */
import type { Choices, Rng } from '../random';

interface Service {
  readonly name: string;
  /**
   * The type asks for at least one endpoint, as rng.pick does.
   */
  readonly endpoints: readonly [string, ...string[]];
}

/** By how many requests they get. */
export const SERVICES: Choices<Service> = [
  [
    {
      name: 'api-gateway',
      endpoints: ['/v1/orders', '/v1/products', '/v1/customers', '/v1/auth/token'],
    },
    30,
  ],
  [
    {
      name: 'auth-service',
      endpoints: ['/oauth/token', '/oauth/authorize', '/nafath/verify', '/sessions'],
    },
    12,
  ],
  [
    {
      name: 'payments',
      endpoints: ['/payments/mada', '/payments/applepay', '/payments/refund', '/webhooks/hyperpay'],
    },
    14,
  ],
  [
    {
      name: 'orders',
      endpoints: ['/orders', '/orders/:id', '/orders/:id/cancel', '/orders/export'],
    },
    16,
  ],
  [
    {
      name: 'notifications',
      endpoints: ['/sms/send', '/push/send', '/email/send', '/whatsapp/send'],
    },
    9,
  ],
  [{ name: 'search', endpoints: ['/search', '/search/suggest', '/search/reindex'] }, 11],
  [
    {
      name: 'e-invoicing',
      endpoints: ['/zatca/clearance', '/zatca/reporting', '/invoices/:id/pdf'],
    },
    8,
  ],
];

/** The name of any service, each as likely as the others. */
export const pickService = (rng: Rng): string => rng.pick(SERVICES)[0].name;
