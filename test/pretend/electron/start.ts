// node --import=this: `electron` is the pretend one.
import { registerHooks } from 'node:module';

const url = import.meta.resolve('./electron.ts');
registerHooks({
  resolve: (name, context, next) => (name === 'electron' ? { url, shortCircuit: true } : next(name, context)),
});
