/** How a text begins that is sealed with the key of this computer. Nobody else can read it. */
export const SEALED = 'sealed:';

export const isSealed = (stored: string): boolean => stored.startsWith(SEALED);
