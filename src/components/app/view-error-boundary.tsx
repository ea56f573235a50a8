/*
 * Catches render errors of its children and shows a message with a reload button in their place.
 * The error sits in the state: while it is set, `render` shows the message, and clearing it draws
 * the children again. Either the button or a new `resetKey` clears it, and each caught error is
 * logged and reported.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react';
import { messageOf } from '../../shared/error-message.ts';
import { Button } from '../kit/button.tsx';
import { usage } from '../usage/usage.ts';
import { forgetFailedScreens } from './screen.tsx';

type Props = {
  /** Names this part of the window in reports. */
  label: string;
  /** A new value is a new chance. */
  resetKey?: string;
  onReset?(): void;
  children: ReactNode;
};

/**
 * `resetKey` is the last key seen, kept here to compare with the next props.
 */
type State = { error?: unknown; resetKey?: string };

/** Keeps a crash to its own part of the window. */
export class ViewErrorBoundary extends Component<Props, State> {
  override state: State = {};

  /**
   * React merges this into the state, so the stored `resetKey` stays and the error isn't cleared
   * at once.
   */
  static getDerivedStateFromError = (error: unknown): State => ({ error });

  /**
   * Runs before every render. Going from key 'a' to 'b' drops the error; the same key returns null
   * and keeps it.
   */
  static getDerivedStateFromProps({ resetKey }: Props, state: State): State | null {
    return resetKey === state.resetKey ? null : { error: undefined, resetKey };
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    const { label } = this.props;
    console.error(`Render error in ${label}:`, error, componentStack);
    // Anything can be thrown, and only an Error has a stack to send, cut to 2000 characters.
    const stack = error instanceof Error ? error.stack?.slice(0, 2000) : undefined;
    usage.capture('RENDERER_ERROR', { boundary: label, message: messageOf(error), stack });
  }

  private readonly reset = () => {
    forgetFailedScreens();
    this.setState({ error: undefined });
    this.props.onReset?.();
  };

  override render() {
    const { error } = this.state;
    if (error === undefined) return this.props.children;
    return (
      <div role="alert" className="grid h-full min-h-0 flex-1 place-content-center justify-items-start gap-3 p-6">
        <h1 className="text-title">Something went wrong</h1>
        <p className="max-w-110 text-base text-muted-foreground">
          This view crashed. Your matches and notes are safe. Try reloading it, or switch to another page.
        </p>
        <pre
          tabIndex={0}
          aria-label="What it said"
          className="max-h-24 max-w-110 overflow-auto rounded-sm bg-well px-2 py-1.5 font-sans whitespace-pre-wrap text-muted-foreground select-text"
        >
          {messageOf(error)}
        </pre>
        <Button onClick={this.reset}>Reload view</Button>
      </div>
    );
  }
}
