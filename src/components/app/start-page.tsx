import { Suspense } from 'react';
import { useOpenMatch } from '../library/open-match.ts';
import { useSaveStatus } from './app-state.ts';
import { useLibraryVideos } from './library-lists.ts';
import { screen } from './screen.tsx';
import { useLiveStatus } from './top-bar/use-live-status.ts';

const MatchReview = screen(async () => (await import('../video-player/match-review.tsx')).MatchReview);
// Most starts show a match: its page comes together with the match list, and keeps neither it nor this page waiting.
void MatchReview.preload();

/** Apart: what the game reports must not draw a whole match again. */
function NoNewMatches() {
  const { lead } = useLiveStatus();
  const hasMatches = useLibraryVideos.useSelect((videos) => Boolean(videos?.length));
  const isSaving = useSaveStatus.useSelect((save) => save?.isProcessing);
  return (
    <section className="p-6">
      <h1 className="text-head">{hasMatches ? 'No new matches' : 'Your matches land here'}</h1>
      <p className="mt-2 max-w-110 text-base text-muted-foreground">
        {isSaving ? "Tolvanex is cutting your POV out of Steam's recording. It lands here in a moment." : lead}
      </p>
    </section>
  );
}

/** What a player sees first: the newest match that waits, or how to get one. */
export function StartPage() {
  const { match } = useOpenMatch();
  if (match) {
    return (
      <Suspense>
        <MatchReview match={match} />
      </Suspense>
    );
  }
  return match === null && <NoNewMatches />;
}
