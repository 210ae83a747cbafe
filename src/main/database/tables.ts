import { auditEvents, metrics, secrets, settings } from './schema/settings';

/** Every table, in the order in which a new file gets them. */
export const TABLES = [settings, auditEvents, metrics, secrets];
