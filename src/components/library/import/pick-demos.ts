/*
 * Opens the system's file picker through an input that is never put on the page, and hands the
 * chosen files to the import queue.
 */
import { messageOf } from '../../../shared/error-message.ts';
import { notices } from '../../notices/notices.ts';
import { usage } from '../../usage/usage.ts';
import { importFiles } from './import-demos.ts';

const key = 'import:picker';

/** Asks for demo files and imports them. */
export function pickDemos(via: 'picker' | 'home' = 'picker') {
  usage.capture('DEMO_IMPORT_REQUESTED', { via });
  const input = document.createElement('input');
  Object.assign(input, { type: 'file', multiple: true, accept: '.dem,.gz,.zst,.zip,.tolvanex' });
  input.addEventListener('change', () => void importFiles([...(input.files ?? [])]));
  try {
    // Browsers throw here unless a user's press led to the call.
    input.showPicker();
    // Clears the notice of an earlier failure.
    notices.dismiss(key);
  } catch (error) {
    notices.error("Couldn't open the file picker", {
      key,
      icon: 'import',
      detail: 'Try Add demo again, or drop the files anywhere in the app.',
      rawError: messageOf(error),
    });
  }
}
