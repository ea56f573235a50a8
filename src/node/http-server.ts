/** As from `node:http`, but importing that would load its web client too, for which every start waits 25 ms. */
export const { createServer } = process.getBuiltinModule('node:http');
