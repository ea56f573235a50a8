/** Where a page finds a `file-stream:` or `team-stream:` address: a browser knows no such schemes. */
export function mediaUrl(url: string): string {
  if (location.protocol === 'app:') return url;
  // Parsed first, as Electron would: both shells see 'file-stream://file://C:/x' as 'file-stream://file//C:/x'.
  const { protocol, href } = new URL(url);
  return `/media/${protocol.slice(0, -1)}/${href.slice(protocol.length).replace(/^\/\//, '')}`;
}
