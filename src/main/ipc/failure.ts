import { z } from 'zod';

import type { CommandChannel } from '#shared/channels';
import { factsOf } from '#shared/commands/facts';
import type { CommandFailure } from '#shared/commands/result';
import { MarketplaceUnavailableError, ValidationError } from '#shared/errors';
import { startOf } from '#shared/text/start-of';

import { describeDiskProblem } from '../core/disk-problem';
import { createLogger } from '../core/logger';
import { NoAnswerError } from '../providers/gateway/attempt-failure';
import { RateLimitedError } from './rate-limiter';

const logger = createLogger('ipc');

/** Codes of the command channel itself. A service cannot pass one of them off as its own. */
const RESERVED_IPC_ERROR_CODES = [
  'RATE_LIMITED',
  'VALIDATION',
  'BAD_INPUT',
  'SERVICE_UNAVAILABLE',
  'HANDLER_ERROR',
  'TIMEOUT',
  'IPC_ERROR',
];

const PROGRAMMING_FAULTS = ['TypeError', 'RangeError', 'ReferenceError', 'SyntaxError'];

/** Some errors repeat what they were given, which may be megabytes. */
const MAX_MESSAGE_LENGTH = 2000;

/** Turns whatever a command failed with into what its window may see, and logs the rest. */
export function toFailure(channel: CommandChannel, error: unknown): CommandFailure {
  const message = statedMessage(error);
  if (error instanceof RateLimitedError) {
    const { retryAfterSeconds } = error;
    logger.warn('IPC call throttled', {
      channel,
      limit: factsOf(channel).callsPerMinute,
      retryAfterSeconds,
    });
    return { code: 'RATE_LIMITED', message };
  }
  if (error instanceof ValidationError) {
    const issues = error.result.errors.map((issue) => issue.message);
    return { code: 'VALIDATION', message: shortened(issues.join('; ')) };
  }
  if (error instanceof z.ZodError) {
    return { code: 'BAD_INPUT', message: shortened(describeIssues(error)) };
  }
  if (error instanceof MarketplaceUnavailableError) {
    logger.warn('IPC external service unavailable', { channel, status: error.status });
    return { code: 'SERVICE_UNAVAILABLE', message };
  }
  if (error instanceof NoAnswerError) {
    logger.error(`IPC handler failed: ${channel}`, { error: message });
    return { code: 'HANDLER_ERROR', message: error.advice };
  }
  if (isPlatformError(error) || isTooDeep(error)) {
    logger.error(`IPC handler failed: ${channel}`, { error: message });
    return {
      code: 'HANDLER_ERROR',
      message:
        describeDiskProblem(error) ??
        (isTooDeep(error) ? TOO_DEEP : undefined) ??
        'Something went wrong inside Orvane. The details are in Settings → Logs.',
    };
  }
  const code = domainErrorCode(error);
  if (code !== undefined) {
    logger.warn(`IPC handler rejected: ${channel}`, { code });
    return { code, message };
  }
  logger.error(`IPC handler failed: ${channel}`, { error: message });
  return { code: 'HANDLER_ERROR', message };
}

/** Each issue with the place that it is about, such as "fields.0.label: Too short". */
function describeIssues({ issues }: z.ZodError): string {
  return issues
    .map(({ path, message }) => (path.length > 0 ? `${path.join('.')}: ${message}` : message))
    .join('; ');
}

/** Whether the platform failed, and not a service by a rule of its own. Its words help no user. */
function isPlatformError(error: unknown): boolean {
  const { errno, syscall, code, name } = fieldsOf(error);
  return (
    typeof errno === 'number' ||
    typeof syscall === 'string' ||
    (typeof code === 'string' && /^(E[A-Z]{2,}|SQLITE_[A-Z]+)$/.test(code)) ||
    PROGRAMMING_FAULTS.includes(String(name))
  );
}

const TOO_DEEP =
  'This is nested too deeply to be read: there are thousands of lists or objects inside each other.';

const isTooDeep = (error: unknown): boolean =>
  String(fieldsOf(error).message).includes('Maximum call stack');

/** The code that a service gave its refusal, for the screen that knows what to do about it. */
function domainErrorCode(error: unknown): string | undefined {
  const { code } = fieldsOf(error);
  return typeof code === 'string' &&
    code.length <= 60 &&
    /^[A-Z][A-Z0-9]*(_[A-Z0-9]+)+$/.test(code) &&
    !RESERVED_IPC_ERROR_CODES.includes(code)
    ? code
    : undefined;
}

function statedMessage(error: unknown): string | undefined {
  const { message } = fieldsOf(error);
  return typeof message === 'string' ? shortened(message) : undefined;
}

function shortened(message: string): string {
  const excess = message.length - MAX_MESSAGE_LENGTH;
  if (excess <= 0) return message;
  return `${startOf(message, MAX_MESSAGE_LENGTH)}… [${excess} more characters]`;
}

/** What may be read of anything that was thrown. */
function fieldsOf(error: unknown): Readonly<Record<string, unknown>> {
  return Object(error);
}
