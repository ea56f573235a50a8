import { isAbsolute } from 'node:path';
import { z } from 'zod';

export const wholePath = z.string().refine(isAbsolute, 'a whole path');

/** A small file's content; where only text travels, in base64. */
export const fileBytes = z.union([
  z.instanceof(Uint8Array),
  z.base64().transform((text) => Buffer.from(text, 'base64')),
]);
