/** A match or its notes that somebody has sent. */
export type ReceivedItem = {
  /** `merged` into a match that was here. */
  outcome: 'merged' | 'new';
  addedNotes: number;
  senderName?: string;
  contents?: { demoOnly: boolean; audioOnly: boolean; hasReplay: boolean };
};

function whatCame({ contents }: ReceivedItem) {
  if (!contents) return 'Imported';
  const { demoOnly, audioOnly, hasReplay } = contents;
  // Without a POV video to speak of, only the replay is worth telling.
  if (demoOnly || audioOnly) return hasReplay ? '2D replay ready' : 'Imported';
  return hasReplay ? 'POV and 2D ready' : 'POV video ready';
}

export function receivedLabel(item: ReceivedItem): string {
  const { outcome, addedNotes, senderName } = item;
  // Brings its own leading space, so it can be empty and leave no gap.
  const from = senderName ? ` from ${senderName}` : '';
  // With a sender this gives "POV and 2D ready, from Marek"; without one, no comma.
  if (outcome === 'new') return whatCame(item) + (from && `,${from}`);
  if (addedNotes === 0) return 'Already here, no new notes';
  return `${addedNotes} new ${addedNotes === 1 ? 'note' : 'notes'}${from}`;
}
