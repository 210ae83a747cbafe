/*
 * Checks the drafts before saving and returns a message for the first problem, or undefined if
 * there is none. Repeated names and ids are looked for across both kinds together, then emails are
 * checked one by one, and webhooks last.
 */
import type { ChannelDrafts, EmailDraft, WebhookDraft } from './channel-drafts';

/** The first thing that keeps the destinations from being saved. */
export function checkChannels({ emails, webhooks }: ChannelDrafts): string | undefined {
  const all = [...emails, ...webhooks];
  // Blank names are left out, so two unnamed destinations are reported as lacking a name and not
  // as repeating one.
  const names = all.map(({ name }) => name.trim().toLocaleLowerCase()).filter(Boolean);
  if (hasRepeats(names)) {
    return 'Destination names must be unique so workflow authors can identify them reliably.';
  }
  if (hasRepeats(all.map(({ id }) => id))) {
    return 'Notification destination identifiers must be unique.';
  }
  return firstOf(emails, checkEmail) ?? firstOf(webhooks, checkWebhook);
}

/** One that is not active needs nothing but its name. What it has of a port is stored, and checked. */
function checkEmail(email: EmailDraft): string | undefined {
  const { name, enabled, host, username, from, to, port } = email;
  if (!name.trim()) return 'Every email destination needs a name.';
  if (enabled && [host, username, from, to].some((text) => !text.trim())) {
    return `Active email destination "${name}" needs an SMTP host, username, from address, and default recipient.`;
  }
  const number = Number(port);
  // An empty port reads as 0 and "abc" as NaN, and both pass while the destination is inactive;
  // `updateOf` then stores the default port. "70000" is a real number, so it fails even there.
  const isMissing = !enabled && !number;
  if (!isMissing && (!Number.isInteger(number) || number < 1 || number > 65_535)) {
    return `Enter a valid SMTP port for "${name}".`;
  }
  return !enabled || email.hasPassword || email.password
    ? undefined
    : `Enter the SMTP password for "${name}".`;
}

function checkWebhook({ name, enabled, hasUrl, url }: WebhookDraft): string | undefined {
  if (!name.trim()) return 'Every webhook destination needs a name.';
  if (!enabled) return undefined;
  if (!hasUrl && !url) return `Enter the webhook URL for "${name}".`;
  // An empty URL gets this far only if one is already stored. `URL.parse` returns null for text
  // such as "nonsense", which then has no protocol to match.
  const isUsable = !url || ['http:', 'https:'].includes(URL.parse(url)?.protocol ?? '');
  return isUsable ? undefined : `Enter a valid HTTP(S) webhook URL for "${name}".`;
}

const hasRepeats = (texts: readonly string[]) => new Set(texts).size < texts.length;

function firstOf<Item>(
  items: readonly Item[],
  check: (item: Item) => string | undefined,
): string | undefined {
  for (const item of items) {
    const failure = check(item);
    if (failure) return failure;
  }
  return undefined;
}
