import { Bar, Empty, Loading } from '../kit/page-states.tsx';
import { useOpenMatch } from '../library/open-match.ts';
import { MatchReview } from './match-review.tsx';

/** The match that the address names, else the first new one. */
export function ReviewPage() {
  const { id, match } = useOpenMatch();
  if (match) return <MatchReview match={match} />;
  return (
    <div className="p-6">
      {id && match === undefined ? (
        <Loading label="Loading the match">
          <Bar width={240} height={20} />
        </Loading>
      ) : (
        <Empty title={id ? "This match isn't in your library any more" : 'No match open'}>
          Pick one from the match list.
        </Empty>
      )}
    </div>
  );
}
