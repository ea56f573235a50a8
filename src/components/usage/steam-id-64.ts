/** What an account number is counted from. */
const accountBase = 76561197960265728n;

/** Takes an account number too. Anything else stays as it is. */
export function steamId64Of(id: string): string {
  if (!/^\d+$/.test(id) || /^7656\d{13}$/.test(id)) return id;
  return String(BigInt(id) + accountBase);
}
