/*
 * Shows the keys bound to the previous and next moment, with the slash between them only when both
 * are bound.
 */
import { useChord } from '../../../keys/keybinds-store.ts';
import { KeyCaps } from '../../../kit/key-caps.tsx';
import { tipAttribute } from '../../../kit/tip.ts';

/** Which keys go from moment to moment; nothing while there are none. */
export function MomentKeysHint() {
  const previous = useChord('jump.prevMoment');
  const next = useChord('jump.nextMoment');
  // Only when neither has a key is the hint left out; one bound key is enough to show it.
  if (!previous && !next) return null;
  return (
    <p
      className="flex items-center gap-1 text-micro text-muted-foreground"
      {...tipAttribute('Previous / next visible moment, in time order')}
    >
      <KeyCaps chord={previous} />
      {previous && next && '/'}
      <KeyCaps chord={next} />
      Previous / next
    </p>
  );
}
