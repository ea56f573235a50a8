/**
 * Sends one JSON request with a bearer token, for at most ten seconds, and throws on a status
 * outside 2xx.
 */
type Service = { address: string; token: string };

/** Posts JSON to the analytics service and answers what it says. */
export async function postToAnalytics({ address, token }: Service, path: string, body: object): Promise<unknown> {
  const response = await fetch(address + path, {
    method: 'POST',
    headers: { 'content-type': 'application/json', authorization: `Bearer ${token}` },
    body: JSON.stringify(body),
    signal: AbortSignal.timeout(10_000),
  });
  if (!response.ok) throw new Error(`the analytics service answered ${response.status}`);
  // A body that isn't JSON gives undefined, not an error.
  return response.json().catch(() => undefined);
}
