import { useLiveStatus } from './top-bar/use-live-status.ts';

/** What a player sees first while there is nothing else to show. */
export function StartPage() {
  const { lead } = useLiveStatus();
  return (
    <section className="p-6">
      <h1 className="text-head">Your matches land here</h1>
      <p className="mt-2 max-w-110 text-base text-muted-foreground">{lead}</p>
    </section>
  );
}
