/** An expected failure is a value: a `reason` for code, an `error` sentence for the user. */
export type Result<T, Reason extends string = string> =
  | { ok: true; value: T }
  | { ok: false; reason: Reason; error: string };
