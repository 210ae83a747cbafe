/**
 * Whether a message arrived. Of one that arrived `partly`, some people have it already and would get
 * it again.
 */
export type Delivery = boolean | 'partly';

export function togetherDelivered(each: readonly Delivery[]): Delivery {
  if (each.every((one) => one === true)) return true;
  return each.some(Boolean) && 'partly';
}
