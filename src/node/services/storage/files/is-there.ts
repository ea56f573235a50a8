/*
 * Tells whether a path exists, what kind it is, and whether an error means it doesn't.
 */
import { stat } from 'node:fs/promises';

/**
 * Any failure becomes undefined, so the three questions below answer false instead of rejecting.
 */
const statsOf = (path: string) => stat(path).catch(() => undefined);

export const isThere = async (path: string) => (await statsOf(path)) !== undefined;
export const isFile = async (path: string) => (await statsOf(path))?.isFile() ?? false;
export const isFolder = async (path: string) => (await statsOf(path))?.isDirectory() ?? false;

export const isMissingError = (error: unknown) => error instanceof Error && 'code' in error && error.code === 'ENOENT';
