/** What the main process answers when the user asks for a match's demo. */
type Answer = {
  started: boolean;
  missingSources: readonly string[];
  unavailableReason?: string;
  waitingForCs2Exit: boolean;
};

export type DemoPrompt =
  | { state: 'queued'; waitingForCs2Exit: boolean }
  /** No source is there to ask: the user has to say where the demo is. */
  | { state: 'server'; message?: string }
  | { state: 'unavailable'; message: string; missing: readonly string[] };

/**
 * The order of the checks decides: a started request is 'queued' whatever else the answer says.
 * After that, ['valve', 'faceit'] ends in 'server', while ['valve'] or an empty list ends in
 * 'unavailable' and is passed on as `missing`.
 */
export function demoPromptOf(answer: Answer): DemoPrompt {
  const { started, missingSources, unavailableReason, waitingForCs2Exit } = answer;
  if (started) return { state: 'queued', waitingForCs2Exit };
  // The message may be undefined here; demoPromptWords then falls back to its own hint about
  // dropping the file.
  if (missingSources.length === 2) return { state: 'server', message: unavailableReason };
  return {
    state: 'unavailable',
    message: unavailableReason || "We couldn't find a demo for this match.",
    missing: missingSources,
  };
}

/**
 * An undefined prompt stands for no answer yet and gets words of its own, so callers needn't check
 * for it first.
 */
export function demoPromptWords(prompt: DemoPrompt | undefined): { title: string; text: string } {
  switch (prompt?.state) {
    case undefined:
      return { title: 'No 2D replay yet', text: "It is made from the match's demo." };
    case 'queued':
      return {
        title: 'On its way',
        text: prompt.waitingForCs2Exit ? 'The demo is fetched as soon as you close CS2.' : 'The replay opens here.',
      };
    case 'server':
      return {
        title: "The demo isn't here",
        text: prompt.message ?? "Drop the match's demo file on this window to get its replay.",
      };
    case 'unavailable':
      return { title: 'No demo', text: prompt.message };
  }
}
