import type { Port } from '../../../shared/rpc/port.ts';
import { notices } from '../../notices/notices.ts';

const key = 'app-closed';
/** A restart while developing takes about a second. */
const patienceMs = 3000;

/** A browser's window can outlive the app, and would go on looking as if it worked. */
export function tellWhenLost(port: Port) {
  let timer: number | undefined;
  port.onState((isOpen) => {
    clearTimeout(timer);
    if (isOpen) notices.dismiss(key);
    else timer = window.setTimeout(tell, patienceMs);
  });
}

function tell() {
  notices.error('Tolvanex has closed', {
    key,
    detail: 'This window shows what was. Start Tolvanex again, and it opens a new one.',
  });
}
