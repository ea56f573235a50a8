import { pathToFileURL } from 'node:url';

const entities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&apos;' };

/** Names of players and maps come from outside. Signs that XML can't hold at all are left out. */
const escapeXml = (text: string) =>
  text
    .toWellFormed()
    // oxlint-disable-next-line no-control-regex -- these are the ones to remove
    .replace(/[\u0000-\u0008\u000b\u000c\u000e-\u001f\ufffe\uffff]/g, '')
    .replace(/[&<>"']/g, (sign) => entities[sign]!);

/** A Windows toast: a title, lines under it and a wide picture above. */
export function toastXml({ title, lines, imagePath }: { title: string; lines: readonly string[]; imagePath?: string }) {
  const texts = [title, ...lines].map((text) => `<text>${escapeXml(text)}</text>`).join('');
  const image = imagePath ? `<image placement="hero" src="${escapeXml(pathToFileURL(imagePath).href)}"/>` : '';
  return `<toast><visual><binding template="ToastGeneric">${texts}${image}</binding></visual></toast>`;
}
