/*
 * Draws the link at the foot of the match list that tells which accounts are connected. Three
 * settings go through accountStatus, which answers with the label, the hint and whether the label
 * takes the warning colour, and a click leads to the accounts section of the settings.
 */
import { PlugsIcon } from '@phosphor-icons/react';
import { Link } from 'react-router';
import { cx } from '../../kit/class-names.ts';
import { Glyph } from '../../kit/glyph.tsx';
import { tipAttribute } from '../../kit/tip.ts';
import { useSetting } from '../../settings/settings.ts';
import { settingsSections } from '../../settings/sections.ts';
import { accountStatus } from './account-status.ts';

const accountsId = 'accounts';

/** Leads to the accounts, once the settings have them. */
export function AccountLine() {
  const { label, hint, attention } = accountStatus({
    matchHistory: useSetting('matchHistory'),
    steamAuth: useSetting('steamAuth'),
    faceitUser: useSetting('faceitUser'),
  });
  // Stands below the useSetting calls, since hooks must run in the same number on each render.
  if (!settingsSections.some(({ id }) => id === accountsId)) return null;
  return (
    <Link
      to={`/settings/${accountsId}`}
      draggable={false}
      {...tipAttribute(label, hint)}
      className="flex h-8 shrink-0 items-center gap-2 border-t border-border px-3 hover:bg-hover focus-visible:-outline-offset-2"
    >
      <Glyph icon={PlugsIcon} className="text-muted-foreground" />
      <span className={cx('shrink-0', attention && 'text-warning-ink')}>{label}</span>
      <span className="min-w-0 flex-1 truncate text-right text-muted-foreground">{hint}</span>
    </Link>
  );
}
