const capitals = (text: string) => Array.from(text).slice(0, 2).join('').toUpperCase();

/** One or two letters that stand for a player in an avatar; clan tags in brackets don't count. */
export function initials(name: string) {
  const trimmed = name.trim();
  const plain = trimmed
    .replaceAll(/\[[^\]]*\]|\([^)]*\)|\{[^}]*\}/g, ' ')
    .replace(/^[^A-Za-z0-9]+/, '')
    .trim();
  const text = plain || trimmed;
  if (!text) return '?';
  const words = text
    .split(/\s+/)
    .map((word) => word.replaceAll(/[^A-Za-z0-9]/g, ''))
    .filter(Boolean);
  const [first, second] = words;
  if (first && second) return capitals(`${first[0]}${second[0]}`);
  return capitals(first ?? text);
}
