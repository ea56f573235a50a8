/*
 * Opens the app's window through the shell, then follows its events to keep `activity` and the
 * tray state up to date. `open` has to finish before the other methods have an effect: until then
 * there is no window and they do nothing. Closing is decided by the listener given to `onClose`,
 * which either lets the window go or hides it and refuses.
 */
import type { GameState } from '../../shared/records/game-state.ts';
import type { Settings } from '../../shared/records/settings.ts';
import { titleBarColors } from '../../shared/theme/theme.ts';
import type { InstanceConfig } from '../instance.ts';
import type { DesktopShell, ShellWindow, WindowEvent, WindowOptions } from '../shell/desktop-shell.ts';

type Needs = {
  shell: Pick<DesktopShell, 'openWindow'>;
  instance: InstanceConfig;
  settings: { getSettings(): Settings; setSettings(changes: Settings): Promise<unknown> };
  gameState: { setState(changes: Partial<GameState>): void };
  showNotification(notification: { kind: 'tray_hint'; title: string; body: string; onClick(): void }): void;
  /** True once the app is on its way out: then the window may close. */
  isQuitting(): boolean;
  log: { info(message: string): void };
};

const activityEvents: readonly WindowEvent[] = ['focus', 'blur', 'show', 'hide', 'minimize', 'restore'];

/** The one window: it hides in the tray rather than close, so that the next match is saved too. */
export class MainWindow {
  /** What the user last did with the window, for work that waits until nobody looks. */
  activity: { event: WindowEvent | 'open'; focused: boolean; visible: boolean };
  private window: ShellWindow | undefined;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
    // The first state is derived here because no event has arrived yet; `open` also reads
    // `visible` to decide whether the window starts shown.
    const shown = !needs.instance.startMinimized && !needs.instance.hidden;
    this.activity = { event: 'open', focused: shown, visible: shown };
  }

  async open(options: Pick<WindowOptions, 'page' | 'media' | 'onPort' | 'bridge'>) {
    const { shell, instance, gameState, log } = this.needs;
    log.info('Creating main window');
    const title = instance.label && `Tolvanex [${instance.label}]`;
    this.window = await shell.openWindow({
      ...options,
      title,
      titleBar: this.titleBar(),
      shown: this.activity.visible,
      drawsHidden: instance.hidden,
    });
    log.info('Main window created');
    // Listeners can only be added once the shell has handed over the window, so a start in the
    // tray is reported separately below instead of by a `hide` event.
    for (const event of activityEvents) this.window.on(event, () => this.noteActivity(event));
    this.window.onClose(() => this.mayClose());
    if (instance.startMinimized) gameState.setState({ minimizedToTray: true });
  }

  show() {
    this.window?.show();
  }

  hide() {
    this.window?.hide();
  }

  /** Opens a match in the window, as a clicked notification asks. */
  openMatch(videoId: string, timeSeconds?: number, recap = false) {
    this.show();
    this.window?.send('tolvanex:open-match-from-notification', videoId, timeSeconds, recap);
  }

  /** Follows the look that the user has chosen. */
  paintTitleBar() {
    this.window?.setTitleBar(this.titleBar());
  }

  private titleBar() {
    const { themePreset, themeMode } = this.needs.settings.getSettings();
    return titleBarColors(themePreset, themeMode);
  }

  /**
   * Each event changes only what it tells about; the rest carries over. After `minimize` both
   * flags are false, `restore` makes the window visible again, and `focused` stays false until
   * `focus` comes. `blur` leaves `visible` as it was.
   */
  private noteActivity(event: WindowEvent) {
    const { focused, visible } = this.activity;
    this.activity = {
      event,
      focused: event === 'focus' || (focused && event !== 'blur' && event !== 'hide' && event !== 'minimize'),
      visible: event === 'show' || event === 'restore' || (visible && event !== 'hide' && event !== 'minimize'),
    };
    // Minimizing to the taskbar is not the tray, so only `hide` and `show` reach the game state.
    if (event === 'hide' || event === 'show') this.needs.gameState.setState({ minimizedToTray: event === 'hide' });
  }

  /**
   * Answers true to let the window close and false to keep it. A `minimizeToTray` that was never
   * set counts as on; only an explicit false turns it off.
   */
  private mayClose(): boolean {
    const { settings, showNotification, isQuitting } = this.needs;
    const { minimizeToTray, onboardingComplete, trayHintShown } = settings.getSettings();
    if (isQuitting() || minimizeToTray === false || !onboardingComplete) return true;
    this.hide();
    if (!trayHintShown) {
      // Not awaited, since the shell needs its answer at once. The hint counts as shown even if it
      // is never clicked.
      void settings.setSettings({ trayHintShown: true });
      showNotification({
        kind: 'tray_hint',
        title: 'Tolvanex is still running',
        body: "It's in your system tray, ready to save your next match. Quit from the tray icon if you ever want it closed.",
        onClick: () => this.show(),
      });
    }
    return false;
  }
}
