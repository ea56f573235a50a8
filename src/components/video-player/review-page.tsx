import { memo, useDeferredValue } from 'react';
import { useNavigate } from 'react-router';
import { Button } from '../kit/button.tsx';
import { Bar, Empty, Loading } from '../kit/page-states.tsx';
import { useOpenMatch } from '../library/open-match.ts';
import { MatchReview } from './match-review.tsx';

const Review = memo(MatchReview);

/** The match that the address names, else the first new one. */
export function ReviewPage() {
  const { id, match } = useOpenMatch();
  const later = useDeferredValue(match);
  const navigate = useNavigate();
  // Each note and each minute watched makes a new record of the match: that may wait for whatever the user is doing.
  if (match) return <Review match={later?.path === match.path ? later : match} />;
  return (
    <div className="p-6">
      {match === undefined ? (
        <Loading label="Loading the match">
          <Bar width={240} height={20} />
        </Loading>
      ) : (
        <Empty title={id ? "This match isn't in your library any more" : 'No match open'}>
          <p>Pick one from the match list.</p>
          {/* It has slid away from the address of a match. */}
          {id && (
            <Button look="primary" className="mt-3" onClick={() => void navigate('/')}>
              Show the match list
            </Button>
          )}
        </Empty>
      )}
    </div>
  );
}
