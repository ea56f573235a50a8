import { type ComponentProps, createContext, use } from 'react';

const OverRecordingContext = createContext(false);

type OverRecordingProps = ComponentProps<'div'> & {
  /** The recording itself can't be seen now. */
  isCovered?: boolean;
};

/** Holds whatever lies over a recording: dark in light mode too, with every menu and card that opens from it. */
export function OverRecording({ isCovered = false, className = '', ...props }: OverRecordingProps) {
  return (
    <OverRecordingContext value={!isCovered}>
      <div {...props} className={`${isCovered ? '' : 'dark'} ${className}`} />
    </OverRecordingContext>
  );
}

/** Popups hang under the page's body, so they take the class along. */
export const usePopupClass = () => (use(OverRecordingContext) ? 'dark' : '');
