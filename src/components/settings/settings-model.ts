import { messageOf } from '../../shared/error-message.ts';
import type { Settings } from '../../shared/records/settings.ts';

export type SettingsKey = keyof Settings;

/** The keys that didn't take, and why. */
export type SaveError = { keys: SettingsKey[]; message: string; rawError?: string };

export type SaveResult = { success: true } | { success: false; error?: string };

type Needs = {
  save(changes: Settings): Promise<SaveResult>;
  setStartupBehavior(on: boolean): Promise<unknown>;
  /** Hears which keys were changed. */
  onSaved(keys: SettingsKey[]): void;
};

/**
 * The settings as the window shows them: those of the main process, with the changes that are still being saved. A
 * refused change is gone again; others under way stay.
 */
export class SettingsModel {
  private received: Settings = {};
  private unsaved: readonly Settings[] = [];
  private shown: Settings = {};
  private error: SaveError | undefined;
  private readonly listeners = new Set<() => void>();
  private readonly needs: Needs;

  constructor(needs: Needs) {
    this.needs = needs;
  }

  readonly settings = () => this.shown;
  readonly saveError = () => this.error;

  readonly subscribe = (listener: () => void) => {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  };

  receive(settings: Settings) {
    this.received = settings;
    this.show();
  }

  dismissSaveError() {
    this.fail(undefined);
  }

  /** Shows the change at once and saves it. Each key replaces what is stored under it. */
  async save(changes: Settings): Promise<SaveResult> {
    const keys = Object.keys(changes) as SettingsKey[];
    this.unsaved = [...this.unsaved, changes];
    this.show();
    const { startOnStartup } = changes;
    const startup =
      startOnStartup === undefined
        ? undefined
        : this.needs.setStartupBehavior(startOnStartup).then(
            () => undefined,
            (error: unknown) => ({ rawError: messageOf(error) }),
          );
    const result = await this.needs.save(changes).catch((error: unknown) => ({ thrown: messageOf(error) }));
    this.unsaved = this.unsaved.filter((other) => other !== changes);
    if ('thrown' in result || !result.success) {
      this.show();
      if (!('thrown' in result)) {
        this.fail({ keys, message: result.error ?? 'Try again in a moment.' });
        return result;
      }
      this.fail({ keys, message: "Couldn't save that. Try again in a moment.", rawError: result.thrown });
      return { success: false, error: result.thrown };
    }
    // The main process announces the new record too, but maybe a moment later.
    this.received = { ...this.received, ...changes };
    this.show();
    const refused = await startup;
    if (refused) {
      this.fail({
        keys: ['startOnStartup'],
        message: "Windows didn't take the change. Try switching it again.",
        ...refused,
      });
    } else if (this.error?.keys.some((key) => keys.includes(key))) this.fail(undefined);
    this.needs.onSaved(keys);
    return result;
  }

  private fail(error: SaveError | undefined) {
    this.error = error;
    this.notify();
  }

  private show() {
    this.shown = Object.assign({}, this.received, ...this.unsaved);
    this.notify();
  }

  private notify() {
    for (const listener of this.listeners) listener();
  }
}
