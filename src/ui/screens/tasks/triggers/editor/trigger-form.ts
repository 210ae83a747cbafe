import type { InputOf } from '#shared/commands/commands';
import type { ConnectorWebhookTemplate } from '#shared/records/connector-package';
import {
  type EmailReferenceFile,
  type EmailTrigger,
  type EmailTriggerProvider,
  LEAST_POLL_SECONDS,
} from '#shared/records/email-trigger';
import type { PublishedTrigger, WebhookProvider } from '#shared/records/webhook';
import { referenceVariable } from '#shared/triggers/reference-variable';

import { localIsoDate } from '../../../../kit/date/calendar';

/** Which service or mailbox starts the workflow. */
export type TriggerSource = `webhook:${WebhookProvider}` | `email:${EmailTriggerProvider}`;

/** What the user enters, for either kind of trigger. */
export interface TriggerForm {
  readonly source: TriggerSource;
  readonly name: string;
  readonly workflowId: string;
  readonly enabled: boolean;

  readonly promptTemplate: string;
  /** What an installed connector says about its service. */
  readonly template: ConnectorWebhookTemplate | undefined;

  readonly username: string;
  readonly password: string;
  readonly host: string;
  readonly port: number;
  readonly secure: boolean;
  readonly folder: string;
  readonly filterSubject: string;
  readonly filterFrom: string;
  readonly dateFrom: string;
  readonly dateTo: string;
  readonly pollSeconds: number;
  readonly referenceFiles: readonly EmailReferenceFile[];
}

/** What is to be saved. */
export type TriggerResult =
  | {
      readonly kind: 'webhook';
      readonly input: InputOf<'webhook:create'>;
      /** What the trigger was made from, if an installed connector helped. */
      readonly template: ConnectorWebhookTemplate | undefined;
    }
  | { readonly kind: 'email'; readonly input: InputOf<'emailTrigger:create'> };

const USUAL_POLL_SECONDS = 120;
const IMAP_PORT = 993;

const today = () => localIsoDate(new Date());

export const isMailbox = ({ source }: Pick<TriggerForm, 'source'>) => source.startsWith('email:');

/** Of a new trigger without a record. */
export function formOf(
  record: { readonly webhook?: PublishedTrigger; readonly email?: EmailTrigger },
  newSource: TriggerSource,
): TriggerForm {
  const { webhook, email } = record;
  const common = email ?? webhook;
  return {
    source: email ? `email:${email.provider}` : webhook ? `webhook:${webhook.provider}` : newSource,
    name: common?.name ?? '',
    workflowId: common?.workflowId ?? '',
    enabled: common?.enabled ?? true,
    promptTemplate: webhook?.promptTemplate ?? '',
    template: undefined,
    username: email?.username ?? '',
    password: '',
    host: email?.host ?? '',
    port: email?.port ?? IMAP_PORT,
    secure: email?.secure ?? true,
    folder: email?.folder ?? 'INBOX',
    filterSubject: email?.filterSubject ?? '',
    filterFrom: email?.filterFrom ?? '',
    dateFrom: email ? (email.dateFrom ?? '') : today(),
    dateTo: email?.dateTo ?? '',
    pollSeconds: email?.pollSeconds ?? USUAL_POLL_SECONDS,
    referenceFiles: email?.referenceFiles ?? [],
  };
}

/** What is still missing or wrong, as "a name", by the field that lacks it. */
export type Missing = Readonly<Partial<Record<keyof TriggerForm, string>>>;

export function missingIn(form: TriggerForm, isEdit: boolean): Missing {
  const isImap = form.source === 'email:imap';
  const isEndedEarly = form.dateFrom && form.dateTo && form.dateTo < form.dateFrom;
  const isPort = Number.isInteger(form.port) && form.port > 0 && form.port < 65_536;
  const variables = form.referenceFiles
    .map(({ variableName }) => referenceVariable(variableName))
    .filter(Boolean);
  return {
    ...(!form.name.trim() && { name: 'a name' }),
    ...(!form.workflowId && { workflowId: 'a workflow' }),
    ...(isMailbox(form) && {
      ...(!form.username.trim() && { username: 'a mailbox address' }),
      ...(isImap && !form.host.trim() && { host: 'an IMAP host' }),
      ...(isImap && !isPort && { port: 'a port between 1 and 65535' }),
      ...(!isEdit && !form.password.trim() && { password: 'an app password' }),
      ...(isEndedEarly && { dateTo: 'a valid date range' }),
      ...(new Set(variables).size < variables.length && {
        referenceFiles: 'a variable name of its own for each reference file',
      }),
    }),
  };
}

export function resultOf(form: TriggerForm): TriggerResult {
  const { workflowId, enabled } = form;
  const common = { name: form.name.trim(), workflowId, enabled };
  const mailbox = providerIn(form.source, 'email:');
  if (mailbox) return { kind: 'email', input: { ...common, ...mailboxInput(form, mailbox) } };
  const { template, promptTemplate } = form;
  return {
    kind: 'webhook',
    input: {
      ...common,
      provider: providerIn(form.source, 'webhook:') ?? 'generic',
      promptTemplate,
      // A trigger that is edited keeps those that it has.
      ...(template && { payloadPaths: template.payloadPaths }),
    },
    template,
  };
}

function mailboxInput(form: TriggerForm, provider: EmailTriggerProvider) {
  const { password, host, port, secure, folder, filterSubject, filterFrom } = form;
  const referenceFiles = form.referenceFiles
    .map(({ variableName, path }) => ({
      variableName: referenceVariable(variableName),
      path: path.trim(),
    }))
    .filter(({ variableName, path }) => variableName && path);
  return {
    provider,
    username: form.username.trim(),
    password,
    // A service has a server of its own, whatever was entered for another.
    ...(provider === 'imap' && { host: host.trim(), port, secure }),
    folder,
    filterSubject,
    filterFrom,
    dateFrom: form.dateFrom || today(),
    dateTo: form.dateTo || null,
    referenceFiles,
    attachmentPath: referenceFiles.map(({ path }) => path).join('\n') || null,
    pollSeconds: Math.max(LEAST_POLL_SECONDS, Math.round(form.pollSeconds) || USUAL_POLL_SECONDS),
  };
}

/** The provider, when the source is of this kind. */
function providerIn<Kind extends 'webhook:' | 'email:'>(source: TriggerSource, kind: Kind) {
  type Provider = Kind extends 'email:' ? EmailTriggerProvider : WebhookProvider;
  return source.startsWith(kind) ? (source.slice(kind.length) as Provider) : undefined;
}
