import { useState } from 'react';
import { Button, type ButtonProps } from './button.tsx';
import { pressTwice } from './two-press.ts';

type ConfirmButtonProps = Omit<ButtonProps, 'look' | 'onClick' | 'children'> & {
  children: string;
  /** What the second press does, in full: "Remove 12 matches". */
  confirm: string;
  onConfirm(): void;
};

/** Asks by changing its own words. Moving on, or Escape, takes the question back. */
export function ConfirmButton({ children, confirm, onConfirm, ...props }: ConfirmButtonProps) {
  const [armedAtMs, setArmedAtMs] = useState<number>();
  const disarm = () => setArmedAtMs(undefined);
  const armed = armedAtMs !== undefined;
  return (
    <Button
      {...props}
      look={armed ? 'armed' : 'danger'}
      onBlur={disarm}
      onKeyDown={(event) => {
        if (event.key !== 'Escape' || !armed) return;
        event.stopPropagation();
        disarm();
      }}
      onClick={() => {
        const now = performance.now();
        const answer = pressTwice(armedAtMs, now);
        if (answer === 'arm') setArmedAtMs(now);
        if (answer !== 'confirm') return;
        disarm();
        onConfirm();
      }}
    >
      {armed ? confirm : children}
    </Button>
  );
}
