import { type ComponentProps, createContext, use } from 'react';

const OverRecordingContext = createContext(false);

/** Holds whatever lies over a recording: dark in light mode too, with every menu and card that opens from it. */
export function OverRecording({ className = '', ...props }: ComponentProps<'div'>) {
  return (
    <OverRecordingContext value>
      <div {...props} className={`dark ${className}`} />
    </OverRecordingContext>
  );
}

/** Popups hang under the page's body, so they take the class along. */
export const usePopupClass = () => (use(OverRecordingContext) ? 'dark' : '');
