import { z } from '#shared/commands/schema-language';

/** The whole input of a command about one record. */
export const idSchema = () => z.object({ id: z.string().min(1) });
