/*
 * Shows one line on how the notes of a video are getting to the coach. `DeliveryLine` reads the
 * delivery through `panelParts`, and `deliveryWords` turns its status into a sentence.
 */
import { formatTimeOfDay } from '../../../shared/format-date.ts';
import { panelParts } from './panel-parts.ts';

/** How the notes of a match get to the user's coach. */
export type Delivery = {
  coachName: string;
  peerName?: string;
  status?: 'idle' | 'sending' | 'sent' | 'failed' | 'blocked';
  /** Wall-clock ms of the last delivery. */
  sentAt?: number;
  retryDue?: boolean;
  error?: string;
};

function deliveryWords({ coachName, peerName, status, sentAt, retryDue, error }: Delivery): string {
  // An empty peer name falls back to the coach's name, too.
  const name = peerName || coachName;
  switch (status) {
    case 'sending':
      return `Sending to ${name}`;
    case 'sent':
      return sentAt === undefined ? `Sent to ${name}` : `Sent to ${name} at ${formatTimeOfDay(sentAt)}`;
    case 'failed':
      // A retry to come goes before the error's own words, which are shown only once no retry is
      // due.
      if (retryDue) return `Couldn't send notes to ${name}. Trying again soon.`;
      return error || `Couldn't send notes to ${name}.`;
    case 'blocked':
      return error || `Notes can't go to ${name} right now.`;
    // Covers 'idle' as well as a delivery that has no status yet.
    default:
      return `Notes go to ${name} automatically`;
  }
}

/** Nothing without a coach. */
export function DeliveryLine({ videoPath }: { videoPath: string }) {
  const delivery = panelParts.useDelivery(videoPath);
  return delivery && <p className="text-micro text-muted-foreground">{deliveryWords(delivery)}</p>;
}
