/*
 * Builds the tooltip and menu of the tray icon from the current state and hands them to the shell
 * as a whole. Nothing is drawn by the constructor and nothing is watched here: whoever changes a
 * shown value has to call `update`.
 */
import type { SessionIgnoreStatus } from '../../shared/records/game-state.ts';
import type { DesktopShell, TrayItem } from '../shell/desktop-shell.ts';

type Needs = {
  shell: Pick<DesktopShell, 'setTray' | 'packaged' | 'quit'>;
  instanceLabel: string | undefined;
  sessionIgnore: {
    status(): SessionIgnoreStatus;
    label(): string;
    set(on: boolean, source: 'tray'): unknown;
  };
  startOnStartup(): boolean;
  setStartupBehavior(on: boolean): void;
  showWindow(): void;
  warn(message: string, cause: unknown): void;
};

/** The tray icon and its menu, drawn anew whenever something it shows has changed. */
export class AppTray {
  /**
   * Once set, it takes the place of the normal tooltip in each later `update`; nothing clears it.
   */
  private holdText: string | undefined;
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  update() {
    const { shell, instanceLabel, showWindow } = this.needs;
    const tooltip = this.holdText ?? (instanceLabel ? `Tolvanex (${instanceLabel})` : 'Tolvanex');
    shell.setTray({ tooltip, items: this.items(), onClick: showWindow });
  }

  /** Says why the app is still there while it closes. */
  holdForSave() {
    this.holdText = 'Tolvanex · saving your match, then closing';
    this.update();
  }

  /**
   * Outside a packaged app the startup item is unchecked and disabled, and `startOnStartup` is not
   * even asked.
   */
  private items(): TrayItem[] {
    const { shell, showWindow, startOnStartup, setStartupBehavior } = this.needs;
    return [
      { label: 'Show App', click: showWindow },
      ...this.ignoreItem(),
      'separator',
      {
        label: 'Start on Windows Startup',
        checked: shell.packaged && startOnStartup(),
        enabled: shell.packaged,
        click: setStartupBehavior,
      },
      'separator',
      { label: 'Quit', click: () => shell.quit() },
    ];
  }

  /**
   * A list, so that a failing status or label drops just this item and leaves the others, such as
   * Quit, in the menu. An ignored session can be switched back even when `unavailable` is set;
   * only switching on is blocked then.
   */
  private ignoreItem(): TrayItem[] {
    const { sessionIgnore, warn } = this.needs;
    try {
      const { state, unavailable } = sessionIgnore.status();
      return [
        {
          label: sessionIgnore.label(),
          checked: state !== 'off',
          enabled: state !== 'off' || !unavailable,
          click: (on) => void sessionIgnore.set(on, 'tray'),
        },
      ];
    } catch (error) {
      warn('Tray: could not show the Ignore this session state:', error);
      return [];
    }
  }
}
