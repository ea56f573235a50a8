/*
 * Lays out one setting: name, description and problem on the left, then the status, then the
 * control. The row makes the ids and hands them down through `ControlNameContext`, so a control
 * inside can be named by the heading without getting a label of its own.
 */
import { WarningCircleIcon } from '@phosphor-icons/react';
import { type ReactNode, useId } from 'react';
import { ControlNameContext } from './control-name.ts';
import { Glyph } from './glyph.tsx';

type SettingRowProps = {
  name: string;
  description?: ReactNode;
  /** What went wrong with the last change. */
  problem?: string;
  /** Stands before the action: a state, a size. */
  status?: ReactNode;
  /** The control itself; it takes its spoken name from the row. */
  children?: ReactNode;
};

export function SettingRow({ name, description, problem, status, children }: SettingRowProps) {
  const nameId = useId();
  // Passed on only when there is a description, as the id would otherwise point at no element.
  // `status` stands outside the context and so gets neither id.
  const aboutId = useId();
  return (
    <div className="flex min-h-14 items-center gap-6 border-t border-border py-2.5">
      <div className="min-w-0 flex-1">
        <h3 id={nameId} className="text-base font-medium">
          {name}
        </h3>
        {description && (
          <p id={aboutId} className="mt-0.5 max-w-110 text-muted-foreground">
            {description}
          </p>
        )}
        {problem && (
          <p role="alert" className="mt-1 flex items-center gap-1.5 text-bad-ink">
            <Glyph icon={WarningCircleIcon} size={12} />
            {problem}
          </p>
        )}
      </div>
      {status}
      {children && (
        <div className="flex max-w-60 items-center gap-2 has-[input]:w-60">
          <ControlNameContext value={{ nameId, aboutId: description ? aboutId : undefined }}>
            {children}
          </ControlNameContext>
        </div>
      )}
    </div>
  );
}
