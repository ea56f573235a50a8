export type DeathGrade = 'mistake' | 'questionable' | 'unlucky' | 'reasonable';

export type DeathVerdict = {
  round: number;
  killTick: number;
  victimSteamId: string;
  attackerSteamId: string;
  grade: DeathGrade | null;
  mistakeType: string | null;
};

export type GradeCounts = Record<'mistakes' | 'questionable' | 'unlucky' | 'reasonable' | 'ungraded', number>;

/** What the AI coach says of the deaths of a match, by the ids of their list. */
export type CoachReview = { counts: GradeCounts; verdicts: ReadonlyMap<string, DeathVerdict> };

export const gradeWords: Record<DeathGrade | 'ungraded', string> = {
  mistake: 'mistake',
  questionable: 'questionable',
  unlucky: 'unlucky',
  reasonable: 'fine',
  ungraded: 'ungraded',
};

const inOrder = ['mistakes', 'questionable', 'unlucky', 'reasonable', 'ungraded'] as const;

/** "3 mistakes", "1 questionable": a chip for each grade that was given. */
export const gradeChips = (counts: GradeCounts): string[] =>
  inOrder
    .filter((grade) => counts[grade] > 0)
    .map((grade) => {
      const word = grade === 'mistakes' ? (counts.mistakes === 1 ? 'mistake' : 'mistakes') : gradeWords[grade];
      return `${counts[grade]} ${word}`;
    });
