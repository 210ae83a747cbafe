import type { EmailCalls } from '#shared/email-work';

import { runThread } from '../runtime/run-thread';
import { readEmail } from './read-email';

runThread<EmailCalls>({ read: ({ source }) => readEmail(source) });
