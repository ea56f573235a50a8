/** A two-way message channel: a WebSocket, an Electron MessagePort, or a pair in a test. */
export interface Port {
  /** Throws when the message holds something that can't travel. */
  post(message: unknown): void;
  // oxlint-disable-next-line typescript/no-explicit-any -- each end knows the other
  onMessage(listener: (message: any) => void): void;
  /** Calls at once with the present state, then on each change. */
  onState(listener: (open: boolean) => void): void;
}

export type Call = {
  id: number;
  type: 'query' | 'mutation' | 'subscription';
  path: string;
  input: unknown;
  /** Where a subscription goes on after a lost connection. */
  lastEventId?: string;
};

export type Request =
  | Call
  | { id: number; type: 'stop' }
  /** The page has taken this many more values of a subscription. */
  | { id: number; type: 'taken'; count: number };

export type Reply = { id: number } &
  /** The one value of a query or mutation, and its end. */
  (
    | { kind: 'answer'; data: unknown }
    | { kind: 'started' }
    /** Numbered events up to this one are behind the subscription. */
    | { kind: 'reached'; eventId: string }
    | { kind: 'data'; data: unknown; eventId?: string }
    | { kind: 'error'; error: { message: string } }
    | { kind: 'done' }
  );

/** A subscription waits when its page has this many values before it: a sleeping page must not fill the memory. */
export const valuesAhead = 64;
