/** A two-way message channel: a WebSocket, an Electron MessagePort, or a pair in a test. */
export interface Port {
  post(message: unknown): void;
  // oxlint-disable-next-line typescript/no-explicit-any -- each end knows the other
  onMessage(listener: (message: any) => void): void;
  /** Calls at once with the present state, then on each change. */
  onState(listener: (open: boolean) => void): void;
}

export type Request = {
  id: number;
  type: 'query' | 'mutation' | 'subscription' | 'stop';
  path: string;
  input: unknown;
  lastEventId?: string;
};

export type Reply = { id: number } & (
  | { kind: 'started' }
  | { kind: 'data'; data: unknown; eventId?: string }
  | { kind: 'error'; error: object }
  | { kind: 'done' }
);
