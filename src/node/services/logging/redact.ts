const hidden = '***';

/** What a value is called when it must not leave this PC. */
const secretName = String.raw`(?:\w*(?:token|secret|password|passwd|credential|api[-_]?key|auth[-_]?code|private[-_]?key)|(?:proxy-)?authorization|(?:set-)?cookie)`;

const rules: readonly [pattern: RegExp, replacement: string][] = [
  // `Authorization: Bearer …`, before the names below take only its first word.
  [/\b(bearer|basic)\s+[\w.~+/=-]{6,}/gi, `$1 ${hidden}`],
  // Logins, queries and fragments of addresses. Files on disk may hold any of these signs in their names.
  [/(?<![\w+.-])(?!file)([a-z][a-z0-9+.-]*:\/\/)(?:[^\s/?#"'<>`]*@)?([^\s?#"'<>`]*)(?:[?#][^\s"'<>`]*)?/gi, '$1$2'],
  // A value in quotes ends where they do, if they weren't cut off, any other at the next separator.
  [
    new RegExp(
      String.raw`(\b${secretName}\b["']?\s*[:=]\s*)(?:"(?:\\.|[^"\\])*"?|'(?:\\.|[^'\\])*'?|(?!\*\*\*|bearer|basic)[^\s"',;&)}\]]+)`,
      'gi',
    ),
    `$1${hidden}`,
  ],
  // Signed tokens, and keys that say what they are.
  [/\beyJ[\w-]{8,}(?:\.[\w-]+)*/g, hidden],
  [/\bsk-[\w-]{12,}/g, hidden],
];

/** Takes out of a text whatever would give access to something: every log line and usage event passes here. */
export const redact = (text: string): string =>
  rules.reduce((rest, [pattern, replacement]) => rest.replace(pattern, replacement), text);

const isSecretName = new RegExp(`^${secretName}$`, 'i');

/** The same for a value with parts. */
export function redactValue(value: unknown): unknown {
  if (typeof value === 'string') return redact(value);
  if (Array.isArray(value)) return value.map(redactValue);
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, part]) => [
      name,
      typeof part === 'string' && isSecretName.test(name) ? hidden : redactValue(part),
    ]),
  );
}
