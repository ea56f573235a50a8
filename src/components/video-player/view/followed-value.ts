/** A value that others outside of React read, change and follow. */
export class FollowedValue<Value> {
  private value: Value;
  private readonly listeners = new Set<(value: Value) => void>();

  constructor(value: Value) {
    this.value = value;
  }

  readonly get = () => this.value;

  readonly set = (value: Value) => {
    this.value = value;
    for (const listener of Array.from(this.listeners)) listener(value);
  };

  readonly subscribe = (listener: (value: Value) => void) => {
    this.listeners.add(listener);
    return () => {
      this.listeners.delete(listener);
    };
  };
}
