export type InstanceConfig = {
  /** This process records matches: game listener, process monitor, saves. */
  ownsCapture: boolean;
  /** This process runs the library, demo and analysis services. */
  runsBackgroundWork: boolean;
  /** Names a developer's instance in its title and tray. */
  label: string | undefined;
  /** Never shows its window, yet renders it: a developer's instance that is driven from outside. */
  hidden: boolean;
  /** This launch stays in the tray, as after a system start. */
  startMinimized: boolean;
};

const isOff = (value: string | undefined) => value === '0' || value === 'false' || value === 'off';

export function readInstanceConfig(env = process.env, args: readonly string[] = process.argv): InstanceConfig {
  return {
    ownsCapture: !isOff(env.TOLVANEX_CAPTURE),
    runsBackgroundWork: !isOff(env.TOLVANEX_BACKGROUND_WORK),
    label: env.TOLVANEX_LABEL || undefined,
    hidden: env.TOLVANEX_HIDDEN === '1',
    startMinimized: args.includes('--hidden'),
  };
}
