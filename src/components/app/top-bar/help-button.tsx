/*
 * Opens the community link outside the app and counts the click. The link is asked of the app, and
 * an empty one disables the button.
 */
import { QuestionIcon } from '@phosphor-icons/react';
import { useQuery } from '@tanstack/react-query';
import { IconButton } from '../../kit/button.tsx';
import { usage } from '../../usage/usage.ts';
import { client, procedures } from '../rpc/procedures.ts';

/** Leads to where players help each other. */
export function HelpButton() {
  // Infinity keeps the answer from going stale, so mounting again doesn't fetch it anew.
  const { data: link } = useQuery(procedures.app.communityLink.queryOptions(undefined, { staleTime: Infinity }));
  return (
    <IconButton
      icon={QuestionIcon}
      label="Discord, for help and feedback"
      size="small"
      tip="Join the Discord for help and feedback"
      disabledReason={link === '' ? 'This build has no community link' : undefined}
      onClick={() => {
        // Until the query has answered, the button isn't disabled: a press then ends here,
        // uncounted.
        if (!link) return;
        usage.capture('DISCORD_CLICKED', { source: 'top_bar' });
        void client.app.openExternal.mutate(link);
      }}
    />
  );
}
