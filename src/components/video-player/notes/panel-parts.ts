import type { Screen } from '../../app/screen.tsx';
import type { ReviewProps } from '../review-parts.ts';
import type { CoachReview } from './deaths/coach-grades.ts';
import type { AskExposure } from './deaths/coach-overlay.ts';
import type { Delivery } from './delivery.tsx';

/** A moment that the keys for the previous and the next one lead to. */
export type MomentStop = {
  id: string;
  /** Where it is watched from, in video seconds. */
  seconds: number;
  /** Ties it to one of the list of deaths. */
  anchor?: string;
  subjectSteamId?: string;
};

export type MomentsTabProps = ReviewProps & {
  /** The moment that was opened last. */
  openedId: string | undefined;
  fromKeyboard: boolean;
  onOpen(stop: MomentStop): void;
  /** The keys go through what is listed; undefined gives them every moment again. */
  onListed(stops: readonly MomentStop[] | undefined): void;
};

const noMoments: readonly MomentStop[] = [];

/** Parts of the panel that are built beside it, and what stands in for them until then. */
export const panelParts: {
  moments?: Screen<MomentsTabProps>;
  /** Every visible key moment of the match. */
  useMoments(page: ReviewProps): readonly MomentStop[];
  /** The AI coach's verdicts on the match's deaths; null while there are none. */
  useCoachReview(videoPath: string): CoachReview | null;
  askExposure?: AskExposure;
  /** How the match's notes get to the coach; null for who has none. */
  useDelivery(videoPath: string): Delivery | null;
} = {
  useMoments: () => noMoments,
  useCoachReview: () => null,
  useDelivery: () => null,
};
