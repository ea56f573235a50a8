const megabyte = 1024 ** 2;
const gigabyte = 1024 ** 3;

/** Room on a drive: 1.4 GB, 340 MB. */
export function formatSize(bytes: number): string {
  if (bytes >= gigabyte) return `${Number((bytes / gigabyte).toFixed(1))} GB`;
  return bytes > 0 ? `${Math.max(1, Math.round(bytes / megabyte))} MB` : '0 MB';
}
