import type { Settings } from '../../../shared/records/settings.ts';
import type { AppEvents } from '../../app-events.ts';

type Needs = {
  appEvents: AppEvents;
  settings: { getSettings(): Settings; setSettings(changes: Settings): Promise<unknown> };
  capture(event: string, properties: Record<string, unknown>): void;
  now(): number;
};

/** Notes when the game was first heard of on this PC. Gives the function that stops waiting for it. */
export function watchFirstConnection({ appEvents, settings, capture, now }: Needs): () => void {
  if (settings.getSettings().cs2FirstConnectedAt) return () => {};
  const onFirstPost = () => {
    const { cs2FirstConnectedAt, onboardingComplete, onboardingCompletedAt } = settings.getSettings();
    if (!cs2FirstConnectedAt) void settings.setSettings({ cs2FirstConnectedAt: now() });
    // Whoever finished the first run before its time was kept tells nothing here.
    if (!onboardingCompletedAt && onboardingComplete) return;
    capture('CS2_FIRST_CONNECTED', {
      during_onboarding: !onboardingComplete,
      minutes_since_onboarding: onboardingCompletedAt && Math.round((now() - onboardingCompletedAt) / 60_000),
    });
  };
  appEvents.once('gsiState', onFirstPost);
  return () => void appEvents.off('gsiState', onFirstPost);
}
