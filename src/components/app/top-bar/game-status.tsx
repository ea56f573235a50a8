/*
 * Shows the live status as a button whose popover holds the longer title, the lead and the switch
 * that ignores a session. The switch keeps no position of its own: a click sends a mutation, and
 * the position shown follows the ignore status that `useLiveStatus` reports. The button and the
 * switch each call that hook.
 */
import { useMutation } from '@tanstack/react-query';
import { useId, useState } from 'react';
import { Button } from '../../kit/button.tsx';
import { cx } from '../../kit/class-names.ts';
import { Switch } from '../../kit/on-off.tsx';
import { Popover } from '../../kit/popover.tsx';
import { procedures } from '../rpc/procedures.ts';
import { ignoreExplanation, saysRealMatchesSave } from './ignore-words.ts';
import { StatusWords } from './status-words.tsx';
import { useLiveStatus } from './use-live-status.ts';

function IgnoreSwitch() {
  const { ignore, onServer, isConnected } = useLiveStatus();
  const { mutate, isPending } = useMutation(procedures.app.setSessionIgnore.mutationOptions());
  const explanationId = useId();
  // Both 'waiting' and 'ignoring' count as on, so the switch can also take back an ignore that
  // hasn't met a server yet.
  const isOn = ignore.state !== 'off';
  // `unavailable` blocks turning it on, not turning it off: while the state is 'waiting' or
  // 'ignoring', the switch stays usable.
  const isOff = !isOn && ignore.unavailable !== undefined;
  const explanation = ignoreExplanation(ignore, onServer);
  return (
    <div className="mt-3 border-t border-border pt-3">
      <div className="flex items-center gap-2">
        <span className={cx('flex-1 font-medium', isOff && 'text-muted-foreground')}>Ignore this session</span>
        <Switch
          label="Ignore this session"
          on={isOn}
          busy={isPending}
          disabledReason={isOff ? explanation : undefined}
          reasonId={explanationId}
          onChange={(on) => mutate({ on })}
        />
      </div>
      <p id={explanationId} className="mt-1 text-muted-foreground">
        {explanation}
      </p>
      {saysRealMatchesSave(ignore, isConnected) && (
        <p className="mt-1 text-muted-foreground">Matchmaking, Premier, Wingman and Faceit matches always save.</p>
      )}
    </div>
  );
}

/** What the app is doing about the game, and the switch that keeps a practice server out of the library. */
export function GameStatus({ openAtFirst }: { openAtFirst: boolean }) {
  // Counts at the first render only. The top bar passes true if its early button was pressed
  // before this code had loaded, so that press still opens the popover.
  const [isOpen, setIsOpen] = useState(openAtFirst);
  const { tone, label, title, lead } = useLiveStatus();
  return (
    <Popover
      label="Game status"
      className="w-75 p-3"
      open={isOpen}
      onOpenChange={setIsOpen}
      trigger={
        <Button look="quiet" size="small">
          <StatusWords tone={tone} label={label} />
        </Button>
      }
    >
      <h2 className="text-base font-semibold">{title}</h2>
      <p className="mt-0.5 text-muted-foreground">{lead}</p>
      <IgnoreSwitch />
    </Popover>
  );
}
