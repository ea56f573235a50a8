/*
 * Draws the outcome of a match as a one-letter badge and as a score. Both render nothing when
 * there is no outcome or score, so callers can pass null or undefined straight on.
 */
import type { MatchMetadata } from '../../shared/records/sidecar.ts';
import { readMatchScore } from '../../shared/replay/match-score.ts';

/**
 * The keys are also the values that the result prop accepts, so a new outcome starts with an entry
 * here.
 */
const results = {
  win: { letter: 'W', name: 'Won', colors: 'bg-good/20 text-good-ink' },
  loss: { letter: 'L', name: 'Lost', colors: 'bg-bad/20 text-bad-ink' },
  tie: { letter: 'T', name: 'Tied', colors: 'bg-muted text-muted-foreground' },
};

const sizes = { sm: 'size-[18px] text-micro', md: 'size-6 text-small' };

type ResultBadgeProps = { result?: keyof typeof results | null; size?: keyof typeof sizes };

export function ResultBadge({ result, size = 'sm' }: ResultBadgeProps) {
  if (!result) return null;
  const { letter, name, colors } = results[result];
  return (
    <span
      role="img"
      aria-label={name}
      className={`inline-grid shrink-0 place-items-center rounded-sm font-semibold ${sizes[size]} ${colors}`}
    >
      {letter}
    </span>
  );
}

export function MatchScore({ metadata }: { metadata?: MatchMetadata | null }) {
  // A player on T with T at 13 and CT at 4 reads 13–4.
  const score = readMatchScore(metadata);
  if (!score) return null;
  return (
    <span className="tabular-nums">
      {score.playerScore}–<span className="text-muted-foreground">{score.opponentScore}</span>
    </span>
  );
}
