/*
 * Turns failed tasks, agents with errors and credential issues into one common shape, so that the
 * inbox can draw them with the same entry component. Each function is a plain mapping from one
 * record to its icon, tone, texts and link.
 */
import type { Params } from '@angular/router';

import { adviceForTask } from '#shared/ai/failure-advice';
import { providerLabel } from '#shared/ai/provider-label';
import type { ProviderStats } from '#shared/records/provider';
import type { Task } from '#shared/records/task';
import { counted } from '#shared/text/counted';

import { statusText } from '../../kit/badge/status-text';
import type { IconName } from '../../kit/icon/icons';
import { momentText } from '../../kit/time/moment-text';
import type { CredentialIssue } from '../../services/credential-issues';

/** Something that went wrong, and where the user can see to it. */
export interface IssueEntry {
  readonly id: string;
  readonly icon: IconName;
  readonly tone: 'warning' | 'danger';
  readonly title: string;
  readonly text: string;
  readonly note: string;
  readonly link: readonly string[];
  /**
   * Needed where the link alone does not name the record, as with integrations.
   */
  readonly queryParams?: Params;
}

/**
 * The text is the first of three that exists: advice on the error, the recorded message, a fixed
 * sentence by status. `||` lets an empty message fall through to the sentence as well. An OPENAI
 * error 401 becomes "The agent did not accept the key."
 */
export function failureEntry({ id, name, status, errorMessage, updatedAt }: Task): IssueEntry {
  const isBlocked = status === 'BLOCKED';
  const unknown = isBlocked
    ? 'Task is blocked and needs review.'
    : 'Task failed without a recorded error message.';
  const advice = adviceForTask(errorMessage ?? '');
  return {
    id,
    icon: isBlocked ? 'warning' : 'alert',
    tone: isBlocked ? 'warning' : 'danger',
    title: name,
    text: advice ? `The agent ${advice}` : errorMessage || unknown,
    note: `${statusText(status)} - ${momentText(updatedAt)}`,
    link: ['/tasks', id],
  };
}

/**
 * The note is the first recent error; an empty list gives undefined there and so the hint to open
 * the monitoring.
 */
export function agentEntry(agent: ProviderStats): IssueEntry {
  const { id, errors, rateLimits, recentErrors } = agent;
  return {
    id,
    icon: 'robot',
    tone: 'warning',
    title: providerLabel(agent),
    text: `${counted(errors, 'error')} and ${counted(rateLimits, 'rate limit')}.`,
    note: recentErrors[0]?.message || 'Open agent monitoring for details.',
    link: ['/agents'],
  };
}

/**
 * `id` names the issue, while the link opens the integration by `integrationId` on its `auth` tab.
 * Any severity other than `critical` is shown as a warning.
 */
export function credentialEntry(issue: CredentialIssue): IssueEntry {
  const { id, integrationId, severity, title, message, expiresAt } = issue;
  return {
    id,
    icon: 'key',
    tone: severity === 'critical' ? 'danger' : 'warning',
    title,
    text: message,
    note: expiresAt
      ? `Token expiry: ${momentText(expiresAt)}`
      : 'Open integration authentication settings.',
    link: ['/integrations'],
    queryParams: { edit: integrationId, tab: 'auth' },
  };
}
