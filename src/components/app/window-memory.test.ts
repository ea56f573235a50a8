/*
 * Checks that a failed save is sent once more, and that an outdated value isn't. The client is a
 * mock.
 */
import { expect, test, vi } from 'vitest';
import { remembered } from './window-memory.ts';

/**
 * Vitest lifts `vi.mock` above the imports, so the function it uses has to be hoisted too.
 */
const { remember } = vi.hoisted(() => ({ remember: vi.fn<(entry: object) => Promise<void>>() }));
vi.mock('./rpc/procedures.ts', () => ({ client: { app: { remember: { mutate: remember } } } }));

test('what a lost connection took with it is sent again, unless there is something newer', async () => {
  const text = remembered('tolvanex.text.v1', '');
  remember.mockRejectedValueOnce(new Error('The connection was lost'));
  text.set('a thought');
  await vi.waitFor(() => expect(remember).toHaveBeenCalledTimes(2));
  expect(remember).toHaveBeenLastCalledWith({ name: 'tolvanex.text.v1', value: 'a thought' });

  remember.mockRejectedValueOnce(new Error('The connection was lost'));
  text.set('a thought, half');
  text.set('a thought, whole');
  await new Promise((resolve) => setTimeout(resolve));
  // Two calls from before, plus one for each `set`. Sending "half" again would make five.
  expect(remember).toHaveBeenCalledTimes(4);
  expect(remember).toHaveBeenLastCalledWith({ name: 'tolvanex.text.v1', value: 'a thought, whole' });
});
