/*
 * Answers `read` calls by passing their source to readEmail.
 */
import type { EmailCalls } from '#shared/worker-calls/email';

import { runThread } from '../runtime/run-thread';
import { readEmail } from './read-email';

runThread<EmailCalls>({ read: ({ source }) => readEmail(source) });
