import { z } from 'zod';

/** A small file's content; where only text travels, in base64. */
export const fileBytes = z.union([
  z.instanceof(Uint8Array),
  z.base64().transform((text) => Buffer.from(text, 'base64')),
]);
