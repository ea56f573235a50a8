/*
 * Puts an icon for the kind of notice before its words. Each kind has an icon and a tone, except
 * work in progress, which gets a spinner.
 */
import { CheckCircleIcon, type Icon, InfoIcon, WarningIcon, XCircleIcon } from '@phosphor-icons/react';
import type { ReactNode } from 'react';
import { Glyph, Spinner } from './glyph.tsx';
import { type Tone, toneInk } from './marks.tsx';

export type NoticeKind = 'info' | 'success' | 'warning' | 'error' | 'working';

const icons: Record<Exclude<NoticeKind, 'working'>, [Icon, Tone]> = {
  info: [InfoIcon, 'plain'],
  success: [CheckCircleIcon, 'good'],
  warning: [WarningIcon, 'warning'],
  error: [XCircleIcon, 'bad'],
};

export function NoticeIcon({ kind }: { kind: NoticeKind }) {
  // 12px of spinner and 2px on either side make 16px, the default glyph size, so the words don't
  // shift when the work ends.
  if (kind === 'working') return <Spinner className="mx-0.5 text-you-ink" />;
  const [icon, tone] = icons[kind];
  return <Glyph icon={icon} on className={toneInk[tone]} />;
}

export const NoticeLine = ({ kind, children }: { kind: NoticeKind; children: ReactNode }) => (
  <div className="flex min-w-0 items-center gap-2">
    <NoticeIcon kind={kind} />
    <span className="min-w-0">{children}</span>
  </div>
);
