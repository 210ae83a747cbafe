/*
 * Works out where notification steps can send messages and checks what a step has chosen. The
 * settings are reduced to a flat list of usable destinations, which serves both the readiness of
 * channels and the search for lost ids. A step stores its choice as two lists in its inputs,
 * channels and targets, and toggleChannel keeps the second in line with the first. Only
 * toggleChannel writes to a step.
 */
import { plainText } from '#shared/workflow/json-value';
import { toggled } from '../step-edits';
export const CHANNELS = [
    { id: 'toast', label: 'Toast (in-app)', hint: 'A short message inside Orvane' },
    { id: 'desktop', label: 'Desktop (OS popup)', hint: 'A notification of your computer' },
    {
        id: 'slack',
        label: 'Slack / Webhook',
        hint: 'A message to Slack, Teams or any other webhook',
        missing: 'Add an active Slack, Teams or webhook destination first',
    },
    {
        id: 'email',
        label: 'Email',
        hint: 'An e-mail to the recipient of a destination',
        missing: 'Add an active e-mail destination first',
    },
];
export function notificationTargets(settings) {
    // Incomplete or disabled providers are left out, e-mail comes before webhooks. Every webhook
    // gets the type 'slack', whatever its own type is; that type serves as the detail when the
    // default channel is empty.
    return [
        ...settings.emailProviders
            .filter(({ enabled, hasPassword, host, to }) => enabled && hasPassword && host && to)
            .map(({ id, name, to }) => ({ id, label: name, type: 'email', detail: to })),
        ...settings.webhookProviders
            .filter(({ enabled, hasUrl }) => enabled && hasUrl)
            .map(({ id, name, type, defaultChannel }) => ({
            id,
            label: name,
            type: 'slack',
            detail: defaultChannel || type,
        })),
    ];
}
/** Whether messages can go out there. The single accounts of older settings count too. */
export function isChannelReady(channel, settings) {
    const { email, slack } = settings;
    // Toast and desktop have no destinations, so this is false for them, but they fall through to
    // the final true.
    const hasTarget = notificationTargets(settings).some(({ type }) => type === channel);
    if (channel === 'email')
        return hasTarget || Boolean(email?.hasPassword && email.host);
    if (channel === 'slack')
        return hasTarget || Boolean(slack?.enabled && slack.hasWebhookUrl);
    return true;
}
export const listOf = ({ inputs }, key) => {
    // An input that is missing or is not a list counts as nothing chosen.
    const value = inputs[key];
    return Array.isArray(value) ? value.map(plainText) : [];
};
/** Destinations of a channel that is no longer used go with it. */
export function toggleChannel(step, channel, targets) {
    const channels = toggled(listOf(step, 'channels'), channel);
    // Uses the channels as they are after the toggle. If just 'slack' remains, the ids of e-mail
    // destinations are not usable and drop out of the targets below.
    const usable = targets.filter(({ type }) => channels.includes(type)).map(({ id }) => id);
    step.inputs['channels'] = channels;
    step.inputs['targets'] = listOf(step, 'targets').filter((id) => usable.includes(id));
}
export function notificationIssues(step, settings) {
    const channels = listOf(step, 'channels');
    // A channel that is not chosen is never reported, even if it has no account.
    const isDead = (channel) => channels.includes(channel) && !isChannelReady(channel, settings);
    const known = notificationTargets(settings).map(({ id }) => id);
    // Compares with usable destinations of both types, so a disabled provider makes its id lost
    // just as a deleted one does. Each lost id gets an issue of its own.
    const lost = listOf(step, 'targets').filter((id) => !known.includes(id));
    return [
        ...(isDead('email')
            ? [
                {
                    key: 'channels',
                    message: 'Email needs an active SMTP destination in Workflow Notification Channels.',
                },
            ]
            : []),
        ...(isDead('slack')
            ? [
                {
                    key: 'channels',
                    message: 'Webhook needs an active Slack, Teams, or generic destination in Workflow Notification Channels.',
                },
            ]
            : []),
        ...lost.map((id) => ({
            key: 'targets',
            message: `Selected notification destination "${id}" is disabled, incomplete, or no longer exists.`,
        })),
    ];
}
