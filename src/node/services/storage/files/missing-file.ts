/**
 * True only for an Error whose code is ENOENT, Node's answer for a path that doesn't exist.
 */
export const isMissingError = (error: unknown) => error instanceof Error && 'code' in error && error.code === 'ENOENT';
