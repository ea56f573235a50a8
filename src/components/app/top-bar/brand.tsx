/*
 * Draws the logo and the name at the left end of the top bar. The theme comes from a store outside
 * React, and its preset and mode pick the colours for an inline drawing. Where the preset has no
 * colours for a logo, the shipped image stands in at the same size.
 */
import { useSyncExternalStore } from 'react';
import { themePreset } from '../../../shared/theme/theme.ts';
import type { LogoColors } from '../../../shared/theme/presets.ts';
import { currentTheme, onThemeChange } from '../../theme/apply-theme.ts';
import shippedLogo from '../icon.svg';

/**
 * Four ticks of 14 units that end on the inner circle: the top one runs from y 10.5 to 24.5, which
 * is 32 - 7.5.
 */
const reticle = 'M32 10.5v14M32 39.5v14M10.5 32h14M39.5 32h14';

const Logo = ({ ringTop, ringBottom, disc, reticle: stroke }: LogoColors) => (
  <svg width="20" height="20" viewBox="0 0 64 64" aria-hidden>
    <linearGradient id="tlx-logo-ring" x1="0" y1="0" x2="0" y2="1">
      <stop stopColor={ringTop} />
      <stop offset="1" stopColor={ringBottom} />
    </linearGradient>
    <circle cx="32" cy="32" r="30" fill="url(#tlx-logo-ring)" />
    <circle cx="32" cy="32" r="24.5" fill={disc} />
    <g fill="none" stroke={stroke} strokeWidth="2.4" strokeLinecap="round">
      <circle cx="32" cy="32" r="16.5" />
      <circle cx="32" cy="32" r="7.5" />
      <path d={reticle} />
    </g>
  </svg>
);

/** The mark in the colours of the theme, and the name beside it. */
export function Brand() {
  // React compares snapshots by identity, so `currentTheme` has to return the same object until
  // the theme changes.
  const { presetId, mode } = useSyncExternalStore(onThemeChange, currentTheme);
  const colors = themePreset(presetId).logo?.[mode];
  return (
    <div className="flex w-37 shrink-0 items-center gap-2 pl-4.5 text-base font-semibold tracking-[.01em]">
      {colors ? <Logo {...colors} /> : <img src={shippedLogo} width="20" height="20" alt="" />}
      <span>
        <span className="text-wordmark-accent">Tolva</span>nex
      </span>
    </div>
  );
}
